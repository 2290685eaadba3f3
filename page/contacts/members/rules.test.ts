// @vitest-environment node
import { expect, test } from 'vitest';
import { GroupRole } from '@/im/model/roles';
import type { Subscriber } from '@/imClient/records';
import { createChannelSettingMemberSearch } from './memberSearch';
import { buildMemberRemovalGroups, canRemoveChannelSettingSubscriber } from './removalRules';

const { normal, owner, manager } = GroupRole;
/**
 * `fields` come last and so replace the defaults, such as the plain role.
 */
const member = (uid: string, fields?: Partial<Subscriber>): Subscriber => ({ uid, name: uid, role: normal, ...fields });
const own = { orgData: { bot_owned_by_me: true } };
const uidsOf = (members: Subscriber[]) => members.map(({ uid }) => uid);

// Each row gives the viewer's role and whom it may remove, in the order of `members`. The viewer
// and the owner are in none of them. The managing bot is left to the owner, since its role
// outweighs whose bot it is. The bot marked 1 does not count as the viewer's own, because the mark
// must be exactly `true`; without a higher role it cannot be removed. An unknown role gives the
// same as a plain one.
test.each([
  [owner, ['manager', 'plain', 'own bot', 'own managing bot', 'bot marked 1']],
  [manager, ['plain', 'own bot', 'bot marked 1']],
  [normal, ['own bot']],
  [undefined, ['own bot']],
])('whom the role %s may remove', (viewerRole, removable) => {
  const members = [
    member('me'),
    member('owner', { role: owner }),
    member('manager', { role: manager }),
    member('plain'),
    member('own bot', own),
    member('own managing bot', { ...own, role: manager }),
    member('bot marked 1', { orgData: { bot_owned_by_me: 1 } }),
  ];
  const viewer = { viewerUid: 'me', viewerRole };
  expect(uidsOf(members.filter((one) => canRemoveChannelSettingSubscriber(viewer, one)))).toEqual(removable);
});

// The limit itself is not cut. With 201, `total` stays 201 while `subscribers` ends after 200.
test.each([
  [200, false],
  [201, true],
])('%i others stand behind the own bots, without the blocked (cut: %s)', (total, truncated) => {
  const others = Array.from({ length: total }, (_, index) => member(`m${index}`));
  // The bot comes last here and still makes the first group, so the order of the groups does not
  // follow the input.
  const members = [member('blocked', { status: 2 }), ...others, member('bot', own)];
  expect(buildMemberRemovalGroups({ viewerUid: 'me', viewerRole: owner }, members)).toMatchObject([
    { id: 'myBots', total: 1 },
    { id: 'others', total, truncated, subscribers: others.slice(0, 200) },
  ]);
});

// Blanks are trimmed away and find everybody. Pinyin is matched as one run of letters, so neither
// a space nor initials find 張三. "u2skip" would need the uid and the remark to be joined, and they
// stand on separate lines.
test.each([
  ['  ', ['u1', 'u2']],
  ['ZHANGSAN', ['u1']],
  ['zhang san', []],
  ['zs', []],
  ['anna-lee', ['u2']],
  ['skip', ['u2']],
  ['lihua', ['u2']],
  ['u2skip', []],
])('the query "%s" finds %j', (query, found) => {
  const search = createChannelSettingMemberSearch([
    member('u1', { name: '張三' }),
    member('u2', { name: 'Anna Lee', remark: 'Skipper', orgData: { real_name: '李华' } }),
  ]);
  expect(uidsOf(search(query))).toEqual(found);
});
