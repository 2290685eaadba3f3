// @vitest-environment node
import { afterEach, expect, it } from 'vitest';
import { BuiltInContentType } from '@/imClient/contents';
import { Channel, Message } from '@/imClient/records';
import { ZERuv } from '../app/ZERuv';
import { resetApp } from '../testing/testApp';
import type { Contacts } from './contacts';
import { DataSource } from './dataSource';
import { EndpointManager } from './endpointManager';
import { MessageManager } from './messageManager';
import { Row, SectionRecord } from './sectionManager';
import type { CommonDataSource, ConversationContext, SectionContext } from './slots';

afterEach(() => resetApp());

it('lists a category by sort, then by last registration, without empty results', () => {
  const registry = new EndpointManager();
  const add = (sid: string, sort: number, result: unknown = sid) =>
    registry.setMethod(sid, () => result, { category: 'c', sort });
  add('a', 10);
  add('b', 10);
  add('early', 5);
  // Registering again drops the first entry and goes behind 'b', which has the same sort, so a, b
  // becomes b, a.
  add('a', 10);
  // With sort 1 these would come before 'early' if empty results were kept.
  for (const empty of [0, '', false, null]) add(`empty ${empty}`, 1, empty);
  expect(registry.invokes('c')).toEqual(['early', 'b', 'a']);

  registry.removeMethod('b');
  expect([registry.invokes('c'), registry.invoke('b')]).toEqual([['early', 'a'], undefined]);
});

it('names a context-menu item after its registration unless it names itself', () => {
  const { endpoints } = ZERuv;
  endpoints.registerMessageContextMenus('copy', () => ({ title: 'Copy' }));
  endpoints.registerMessageContextMenus('pin', () => ({ title: 'Unpin', actionKey: 'unpin' }));
  endpoints.registerMessageContextMenus('revoke', () => null);
  const items = endpoints.messageContextMenus(new Message(new Channel('a', 1)), {} as ConversationContext);
  expect(items.map(({ actionKey }) => actionKey)).toEqual(['copy', 'unpin']);
});

it("keeps each panel's sections apart and sorts their rows", () => {
  // The missing sort becomes 0 and so lands between -1 and 2.
  const rows = [2, undefined, -1].map((sort) => new Row({ cell: () => null, sort }));
  ZERuv.shared.userInfoRegister('remark', () => new SectionRecord({ rows }));
  ZERuv.shared.channelSettingRegister('members', () => new SectionRecord());
  const sections = ZERuv.shared.userInfos({} as SectionContext);
  // The single inner list also shows that the section registered for the channel settings stays
  // out.
  expect(sections.map((section) => section.sortRows().map(({ sort }) => sort))).toEqual([[-1, 0, 2]]);
});

// The list walks a copy. Otherwise the removal would move the second listener into the place just
// visited, and the first call would skip it.
it('an on-login listener may remove itself', () => {
  const calls: string[] = [];
  const remove = ZERuv.endpoints.addOnLogin(() => {
    calls.push('once');
    remove();
  });
  ZERuv.endpoints.addOnLogin(() => calls.push('always'));
  ZERuv.endpoints.callOnLogin();
  ZERuv.endpoints.callOnLogin();
  expect(calls).toEqual(['once', 'always', 'always']);
});

it('finds a cell of its own, else the fallback, else that of unknown content', () => {
  const cells = new MessageManager();
  cells.registerCell(1, () => 'p');
  cells.registerCell(BuiltInContentType.unknown, () => 'i');
  // The fallback would also answer for 1 but isn't asked, since that type has its own cell. For 3
  // it answers undefined, which leads on to the cell of unknown content.
  cells.registerMessageFactor((type) => (type < 3 ? 'b' : undefined));
  expect([1, 2, 3].map((type) => cells.getCell(type))).toEqual(['p', 'b', 'i']);
});

it('merges contacts by uid, while a member list replaces them, but does not lift a blacklisting', async () => {
  const source = new DataSource();
  const versions: string[] = [];
  // Installs a source that gives this reply and records the version it was asked for, then shows
  // the list as uid and status, such as 'a2'.
  async function sync(...reply: Omit<Contacts, 'name'>[]) {
    const contactsSync = async (version: string) => {
      versions.push(version);
      return reply.map((contact) => ({ ...contact, name: '' }));
    };
    source.commonDataSource = { contactsSync } as CommonDataSource;
    await source.contactsSync();
    return source.contactsList.map(({ uid, status }) => `${uid}${status}`);
  }

  await sync({ uid: 'a', status: 2, version: '1' }, { uid: 'b', status: 2, version: '2' });
  // The changed contact moves behind the unchanged one, and outside a space its status 1 lifts the
  // blacklisting.
  expect(await sync({ uid: 'a', status: 1, version: '3' })).toEqual(['b2', 'a1']);
  source.enterSpace('s1');
  // The blacklisting of 'b' outlives the emptied list and overrides the 1 in the reply.
  expect(await sync({ uid: 'b', status: 1 }, { uid: 'c', status: 1 })).toEqual(['b2', 'c1']);
  source.setBlacklisted('b', false);
  // 'c' is missing from this reply and so has left the space.
  expect(await sync({ uid: 'b', status: 1 })).toEqual(['b1']);
  // The second sync asks from the last contact's version. Entering the space empties the list, and
  // its members carry no version, so the last two ask from the start.
  expect(versions).toEqual(['', '2', '', '']);
});
