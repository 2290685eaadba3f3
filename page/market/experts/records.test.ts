/*
 * Checks how stored attachments and squad relations become the records that views use. Each test
 * feeds small wire objects to a parser or mapper and compares the fields that matter, with `raw`
 * building the attachments.
 */
import { expect, it } from 'vitest';
import type { PluginAttachment } from '../records/plugins';
import { mapExpertSkill, mapMember } from './records';
import { parseTeamAgentsMarkdown } from './teamSection';

/**
 * Strings stay as they are and other values become JSON, so 'no JSON' makes a broken reference
 * file and an object makes a valid one.
 */
const raw = (path: string, content: unknown = ''): PluginAttachment => ({
  path,
  content_type: 'raw',
  raw_content: typeof content === 'string' ? content : JSON.stringify(content),
});

it('reads how a squad works out of that one section of its text', () => {
  const text = `- Leader: nobody
## 协作方式
- Leader: First
- Leader: Second
### 策略
1. One
2) no
12.  Two
### 依赖
- 阻塞: Map
- 推荐: Photos
### 权限

Reads
Writes
### Other
1. no
## 其他
- Leader: late`;
  // The input has CRLF line ends. A later leader line replaces an earlier one, "2) no" is no
  // strategy for want of a dot, and of the permission text the first line counts.
  expect(parseTeamAgentsMarkdown(text.replaceAll('\n', '\r\n'))).toEqual({
    leader: 'Second',
    strategies: ['One', 'Two'],
    dependencies: { blocking: ['Map'], recommended: ['Photos'] },
    permission: 'Reads',
  });
});

// An empty role from the squad stands, because `??` passes over null and undefined alone. An empty
// key gives way to 'own', because keys are joined with `||`.
it.each([
  [
    { member_key: 'a', role: '', is_leader: false },
    { key: 'a', role: '', isLeader: false },
  ],
  [{ member_key: '' }, { key: 'own', role: 'Scout', isLeader: true }],
  [null, { key: 'own', role: 'Scout', isLeader: true }],
])('takes what a squad says of a member, %j, before what the member says of itself', (data, member) => {
  const context = raw('expert/context.json', { member_key: 'own', role: 'Scout', is_leader: true });
  const plugin = { plugin_id: 'p', plugin_json: { attachments: [context] } };
  const relation = { target_plugin_id: 'p', relation_type: 'expert_team_expert', data };
  expect(mapMember(plugin, relation, [])).toMatchObject(member);
});

const archive: PluginAttachment = { path: 'skill/package.zip', content_type: 'storage' };

// An empty SKILL.md still counts as content. An archive path counts as a download when its type is
// 'storage', not when it is raw; in a reference, `object_key` gives content and `file_url` a
// download.
it.each<[PluginAttachment[], hasContent: boolean, canDownload: boolean]>([
  [[], false, false],
  [[raw('SKILL.md')], true, false],
  [[raw('notes.txt')], false, true],
  [[archive], false, true],
  [[raw('skill/package.zip'), raw('SKILL.md')], true, false],
  [[raw('skill/ref.json', 'no JSON')], false, false],
  [[raw('skill/ref.json', { object_key: 'a', file_url: 'b' })], true, true],
])('knows what there is to see of a skill', (attachments, hasContent, canDownload) => {
  expect(mapExpertSkill({ plugin_id: 's', plugin_json: { attachments } })).toMatchObject({ hasContent, canDownload });
});
