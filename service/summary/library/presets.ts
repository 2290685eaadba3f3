/*
 * Holds the built-in templates as plain data, each with an id, an icon and its texts by language.
 * The template routes look presets up by id, list them in the order of the array ahead of a user's
 * own templates, and take the text in the language of the request. Nothing here is changed at run
 * time: a user's wording is stored apart and laid over the preset.
 */
import type { Language } from '../../domain/Refusal';

/**
 * `texts` needs an entry for every `Language`, so adding a language fails type checking until each
 * preset has its label and description in it.
 */
export interface Preset {
  /**
   * Must be unique and stay as it is once in use. It is part of the routes and of the key under
   * which a user's wording is stored. After a rename, a stored wording would no longer match a
   * preset and would be listed, and counted, as a template of the user's own.
   */
  id: string;
  /**
   * Stays with the preset even when a user rewords it. Templates of a user's own have no preset to
   * take it from and get `FileText`.
   */
  icon: 'FileText' | 'ListChecks' | 'Calendar' | 'MessageSquare';
  /** A label and the request itself. */
  texts: Record<Language, [label: string, description: string]>;
}

/** Clients bring the same eight for when the service can't be reached. */
export const PRESETS: Preset[] = [
  {
    id: 'project_progress',
    icon: 'FileText',
    texts: {
      'zh-CN': ['汇总项目进展', '总结项目当前进展，按已完成、进行中、风险阻塞、下一步计划整理'],
      'en-US': [
        'Summarize project progress',
        'Summarize current project progress by completed work, in-progress work, risks/blockers, and next steps',
      ],
    },
  },
  {
    id: 'task_tracking',
    icon: 'ListChecks',
    texts: {
      'zh-CN': ['跟踪任务进度', '总结任务完成情况，按任务、负责人、当前状态、待办事项整理'],
      'en-US': ['Track task progress', 'Summarize task completion by task, owner, current status, and follow-up items'],
    },
  },
  {
    id: 'weekly_report',
    icon: 'Calendar',
    texts: {
      'zh-CN': ['总结团队周报', '总结团队成员每周工作，按成员、重点进展、成果产出、风险问题、下周计划整理'],
      'en-US': [
        'Summarize team weekly report',
        'Summarize the team’s weekly work by member, key progress, deliverables, risks, and next-week plan',
      ],
    },
  },
  {
    id: 'chat_content',
    icon: 'MessageSquare',
    texts: {
      'zh-CN': ['总结聊天内容', '总结聊天中的关键内容、核心结论、待办事项和需要关注的问题'],
      'en-US': [
        'Summarize chat content',
        'Summarize key chat content, conclusions, follow-up items, and issues that need attention',
      ],
    },
  },
  {
    id: 'personal_weekly_report',
    icon: 'Calendar',
    texts: {
      'zh-CN': ['生成个人工作周报', '总结我最近一周的主要工作，按重点进展、完成事项、风险阻塞、下周计划分点整理'],
      'en-US': [
        'Create personal weekly report',
        'Summarize my recent weekly work by key progress, completed items, risks/blockers, and next-week plan',
      ],
    },
  },
  {
    id: 'okr_alignment',
    icon: 'ListChecks',
    texts: {
      'zh-CN': ['OKR 进展对齐', '根据聊天内容总结当前进展，并对照目标/OKR 分析已完成、未完成、风险差距和下一步动作'],
      'en-US': [
        'Align OKR progress',
        'Summarize current progress from the chat and compare it with goals/OKRs, including completed work, gaps, risks, and next steps',
      ],
    },
  },
  {
    id: 'todo_extraction',
    icon: 'ListChecks',
    texts: {
      'zh-CN': [
        '提取待办事项',
        '从聊天内容中提取需要跟进的待办事项，按事项、负责人、截止时间、当前状态、上下文说明整理',
      ],
      'en-US': [
        'Extract action items',
        'Extract follow-up action items from the chat by item, owner, due date, current status, and context',
      ],
    },
  },
  {
    id: 'feedback_triage',
    icon: 'MessageSquare',
    texts: {
      'zh-CN': [
        '归类用户反馈',
        '整理聊天中的用户反馈、Bug、体验问题和改进建议，按问题类型、影响范围、优先级、建议动作分类',
      ],
      'en-US': [
        'Categorize user feedback',
        'Organize user feedback, bugs, experience issues, and improvement suggestions by issue type, impact, priority, and recommended action',
      ],
    },
  },
];
