/*
 * Builds the texts by which a user has an agent install a skill or publish one. Both sanitize the
 * ids first, then put their own introduction before the three shared steps and add a fourth that
 * points to a section of `skills.md`. The result is one string with line breaks, ready to be
 * copied or sent.
 */
import { sanitizeShellId, sanitizeShellSpaceId } from '@/framework/format/shellSafe';
import { apiBaseOrPlaceholder, NO_NARRATION, NO_NARRATION_OR_SEARCH, promptSteps } from './promptSteps';

/**
 * Names no file, unlike the readings for connectors and experts, because step 4 names `skills.md`
 * itself.
 */
const READING = '读取并遵循最新的 `zuno-marketplace` Skill';

/** Has an agent install a skill of the market for itself. */
export function buildInstallPrompt(skillId: string, space: string, apiBaseUrl: string): string {
  const spaceId = sanitizeShellSpaceId(space);
  return [
    '使用 zuno-cli 内置的 Marketplace Skill，将指定 Skill 安装到当前 Agent runtime。',
    '',
    `- Skill ID：\`${sanitizeShellId(skillId, '<skill-id>')}\``,
    `- Space ID：\`${spaceId}\``,
    `- API 地址：\`${apiBaseUrl}\``,
    '',
    NO_NARRATION,
    '',
    ...promptSteps({ spaceId, apiBaseUrl, reading: READING }),
    '4. 按该 Skill 的 `skills.md` 中“Install”流程完成安装。',
    '',
    '以上 Skill ID、Space ID 和 API 地址是本次操作的权威输入。不要自行改写 ID。',
  ].join('\n');
}

/** Has an agent publish a skill package that the user gives it. */
export function getBotPublishPrompt(options: { spaceId?: string; apiBaseUrl?: string } = {}): string {
  // Without options both values become placeholders, so the prompt can be built before a space is
  // known.
  const spaceId = sanitizeShellSpaceId(options.spaceId);
  const apiBaseUrl = apiBaseOrPlaceholder(options.apiBaseUrl);
  return [
    '使用 zuno-cli 内置的 Marketplace Skill，将指定 Skill 上架到 ZUNO Marketplace。',
    '',
    `- Space ID：\`${spaceId}\``,
    `- API 地址：\`${apiBaseUrl}\``,
    '- 可见范围：`space`',
    '',
    '如果当前消息没有 Skill 安装包附件或路径，只回复：',
    '> 请上传要上架的 `.zip` / `.skill` 安装包，或提供一个 Agent 当前运行环境可访问的安装包或 Skill 目录路径。',
    '',
    NO_NARRATION_OR_SEARCH,
    '',
    ...promptSteps({ spaceId, apiBaseUrl, reading: READING }),
    '4. 按该 Skill 的 `skills.md` 中“Publish as a Bot”流程，使用用户提供的附件、安装包路径或目录路径完成上架。',
    '',
    '以上 Space ID、API 地址和可见范围是本次操作的权威输入。',
  ].join('\n');
}
