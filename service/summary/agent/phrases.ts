import type { Language } from '../../domain/Refusal';

/** What the agent says besides the summaries, in the language of the conversation. */
export const PHRASES = {
  whichSources: {
    'zh-CN': '要总结哪些群聊或文档？请先选择，或在消息里写出群聊名称。',
    'en-US': 'Which chats or documents shall I summarize? Choose them, or name a group in your message.',
  },
  nothingAboutIt: {
    'zh-CN': '在所选内容里没有找到相关信息。',
    'en-US': 'I found nothing about this in the selection.',
  },
  closestAnswer: { 'zh-CN': '最相关的是：', 'en-US': 'This comes closest:' },
  preview: { 'zh-CN': '这是总结草稿。', 'en-US': 'Here is a draft.' },
  revision: { 'zh-CN': '已按你的要求修改。', 'en-US': 'Changed as you asked.' },
  proposal: {
    'zh-CN': '确认后，我会邀请所选成员各自提交总结。',
    'en-US': 'Once you confirm, I invite the chosen people to send in their reports.',
  },
  started: { 'zh-CN': '总结任务已开始。', 'en-US': 'The summary has been started.' },
  completed: { 'zh-CN': '总结已生成。', 'en-US': 'The summary is ready.' },
  cancelled: { 'zh-CN': '总结任务已取消。', 'en-US': 'The summary was cancelled.' },
  failed: { 'zh-CN': '总结生成失败。', 'en-US': 'The summary could not be finished.' },
  defaultPeriod: {
    'zh-CN': '未选择时间范围，默认总结最近 7 天。',
    'en-US': 'No time range was chosen, so this covers the last 7 days.',
  },
} satisfies Record<string, Record<Language, string>>;
