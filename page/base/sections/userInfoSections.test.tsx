/*
 * Renders the registered profile sections for one person, `chen`, against a sample service, and
 * checks which rows appear for which relation and what the actions do. `showChen` hosts the page
 * for the user `ann` with the record a test gives it. The tests then read the rows or click
 * through, and look at the requests the service received and at the state held locally. Faults set
 * on the service make chosen calls fail.
 */
import { SAMPLE_SPACES } from '@service/sample/sampleIds';
import { serveSampleData } from '@service/testing/sampleService';
import { fireEvent, screen, waitFor, within } from '@testing-library/react';
import { expect, test } from 'vitest';
import { findCurrentImConversation } from '@/chat/store/currentImConversations';
import { group, infoOf, person } from '@/chat/testing/fakeSession';
import type { ProfileRouteData } from '@/contacts/profile/profileRouteData';
import { ZERuv } from '@/framework/app/ZERuv';
import { Sections } from '@/framework/controls/Sections';
import { ContactsStatus } from '@/framework/registry/contacts';
import { RoutePage } from '@/framework/viewQueue/RoutePage';
import type { RouteContext } from '@/framework/viewQueue/routeContext';
import type { OrgData } from '@/imClient/records';
import { click, hostPage } from '../testing/hostedPage';
import { registerUserInfo } from './userInfoSections';

const { service } = serveSampleData();
const FROM_BLUE_LAB = { home_space_id: SAMPLE_SPACES.blueLab, home_space_name: 'Blue Lab' };

async function showChen(orgData: OrgData, fields?: Partial<ProfileRouteData>) {
  // A test's own record is spread last, so it can override the display name as well.
  const channelInfo = infoOf(person('chen'), { orgData: { displayName: 'Chen', ...orgData } });
  const draw = (route: RouteContext<ProfileRouteData>) => {
    route.setRouteData({ uid: 'chen', isSelf: false, channelInfo, ...fields });
    return <Sections sections={ZERuv.shared.userInfos(route)} />;
  };
  // The sections have to be registered before the page is drawn, because `draw` asks for them.
  registerUserInfo();
  await hostPage(service(), 'ann', <RoutePage render={draw} />);
}

async function clickAndConfirm(name: string) {
  await click('button', name);
  // The dialog and its confirming button bear the same name as the button that opened it, so the
  // search is limited to the dialog.
  fireEvent.click(within(screen.getByRole('dialog', { name })).getByRole('button', { name }));
}

/**
 * A row's title and value run together in its text, as in "Source QR code".
 */
const rows = () => [...document.querySelectorAll('.vz-section-row')].map((row) => row.textContent.trim());
/**
 * Puts the data into the person's record as a group member instead of the channel's own record.
 */
const asMember = (orgData: OrgData) => ({ fromSubscriberOfUser: { uid: 'chen', name: 'Chen', orgData } });

// With the same `follow: 1`, only the friend whose home is Blue Lab can be removed or blocked; the
// one of this space gets neither row. The two blocked cases show that unblocking is offered in
// both, whether or not a home space is given. In the join rows the time of day is dropped.
test.each<[string, OrgData, Partial<ProfileRouteData>, string[]]>([
  ['the user', { ...FROM_BLUE_LAB, follow: 1, status: 2 }, { isSelf: true }, []],
  ['a friend of this space', { follow: 1, source_desc: 'QR code' }, {}, ['Set remark', 'Source QR code']],
  ['a friend from elsewhere', { ...FROM_BLUE_LAB, follow: 1 }, {}, ['Set remark', 'Remove friend', 'Add to blacklist']],
  [
    'a blocked person who has come into this space',
    { status: 2 },
    {},
    [
      'Set remark',
      'Remove from blacklist',
      'Added to blacklist. You will no longer receive messages from this contact.',
    ],
  ],
  [
    'a blocked guest',
    { status: 2 },
    asMember({ ...FROM_BLUE_LAB, created_at: '2026-01-02 10:00', invite_uid: 'bo' }),
    [
      'Set remark',
      'Join method 2026-01-02 Invited by Bo Berg',
      'Remove from blacklist',
      'Source Blue Lab',
      'Added to blacklist. You will no longer receive messages from this contact.',
    ],
  ],
  [
    'a member without a record',
    { created_at: '2026-01-02 10:00' },
    { fromChannel: group('design') },
    ['Set remark', 'Join method 2026-01-02 Joined group chat'],
  ],
])('the profile of %s', async (_name, orgData, fields, expected) => {
  await showChen(orgData, fields);
  // Compares the order of the rows too. It waits because the record names the inviter only as
  // `bo`, and the full name has to be looked up.
  await waitFor(() => expect(rows()).toEqual(expected));
});

test('a removed friend’s chat goes although its history can’t be cleared', async () => {
  await showChen({ ...FROM_BLUE_LAB, follow: 1 });
  // Makes clearing the history fail, which skips deleting the conversation on the service but must
  // not keep the chat on the screen.
  await service().fault({ method: 'POST', path: 'message/offset', status: 500 });
  // Proves that the chat was there before, or its absence below would say nothing.
  expect(findCurrentImConversation(person('chen'))).toBeDefined();
  await clickAndConfirm('Remove friend');
  await waitFor(() => expect(findCurrentImConversation(person('chen'))).toBeUndefined());
  expect(await service().requests('friends/chen')).toMatchObject([{ method: 'DELETE' }]);
  // The removal itself succeeded, so the failed tidying up must not alarm the user.
  expect(screen.queryByRole('alert')).toBeNull();
});

test('a removed friend’s chat goes from the user’s other windows and devices too', async () => {
  await showChen({ ...FROM_BLUE_LAB, follow: 1 });
  // Opened before the click, because a broadcast channel doesn't keep messages for those who join
  // later. A second channel object receives what another one posts, even within the same window.
  const otherWindow = new BroadcastChannel('zuno-unread-conversations');
  const cleared = new Promise<{ cleared: unknown }>((resolve) => {
    // Other messages on this channel are passed over until one carries `cleared`.
    otherWindow.onmessage = ({ data }) => 'cleared' in data && resolve(data);
  });
  await clickAndConfirm('Remove friend');
  expect((await cleared).cleared).toMatchObject({ channelID: 'chen', channelType: 1 });
  otherWindow.close();
  await waitFor(async () =>
    expect(await service().requests('conversations/chen')).toMatchObject([{ method: 'DELETE' }]),
  );
});

test('blocking shows in the contacts of a space', async () => {
  await showChen(FROM_BLUE_LAB);
  await clickAndConfirm('Add to blacklist');
  // Looks the contact up anew on each try, so it also sees a list that has been replaced
  // meanwhile.
  const status = () => ZERuv.dataSource.contactsList.find(({ uid }) => uid === 'chen')?.status;
  await waitFor(() => expect(status()).toBe(ContactsStatus.Blacklist));
});

test('the remark’s editor stays with its text until that is stored', async () => {
  await showChen({});
  // Only the first attempt fails, so the second click on "Done" can go through.
  await service().fault({ method: 'PUT', path: 'friend/remark', status: 500, times: 1 });
  await click('button', 'Set remark');
  // The editor opens with "Done" disabled, until the text is changed.
  expect(screen.getByRole<HTMLButtonElement>('button', { name: 'Done' }).disabled).toBe(true);
  fireEvent.change(screen.getByRole('textbox'), { target: { value: 'Lab chief' } });
  await click('button', 'Done');
  await screen.findByRole('alert');
  // Nothing is typed again, so this click sends the text that the editor has kept through the
  // failure.
  await click('button', 'Done');
  await waitFor(() => expect(screen.queryByRole('button', { name: 'Done' })).toBeNull());
  // The last request is the one to check, as the failed attempt went to the same path.
  expect((await service().requests('friend/remark')).at(-1)?.body).toEqual({ uid: 'chen', remark: 'Lab chief' });
});
