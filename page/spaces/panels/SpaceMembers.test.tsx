/*
 * Checks the member panel through its rows, buttons and dialogs, with changes going to a test
 * service. showMembers signs in, renders and waits for the roster; most cases then press a button
 * in a row picked by its index. What counts is both the visible outcome and the requests that the
 * service received. Several cases alter the role, space or login halfway, to see that an open
 * question or a running change no longer has an effect.
 */
import { SAMPLE_SPACES } from '@service/sample/sampleIds';
import { fireEvent, render, screen, waitFor, within } from '@testing-library/react';
import { StrictMode } from 'react';
import { expect, it, vi } from 'vitest';
import { ZERuv } from '@/framework/app/ZERuv';
import { signInAgainst } from '@/framework/testing/serviceApp';
import { SpaceService } from '@/im/spaces/spaceService';
import { answered, button, press, serveSpaces } from '../testing/spaceScreens';
import { SpaceMembers } from './SpaceMembers';
import type { SpaceMembersHost } from './SpaceMembersVM';

const service = serveSpaces();
const ACME: SpaceMembersHost['space'] = { space_id: SAMPLE_SPACES.acme, name: 'Acme', role: 2 };
const MEMBERS_PATH = `space/${ACME.space_id}/members`;

/**
 * The role is what the host claims for the user, and can differ from the one in the roster. The
 * returned pass renders again with changes laid over ACME, not over the previous props: a role
 * given at first falls back to 2 unless it is passed again.
 */
async function showMembers(user = 'ann', role = ACME.role) {
  await signInAgainst(service(), user, ACME.space_id);
  const onClose = vi.fn();
  const panel = (changes: Partial<typeof ACME>) => <SpaceMembers space={{ ...ACME, ...changes }} onClose={onClose} />;
  const { rerender } = render(panel({ role }), { wrapper: StrictMode });
  await waitFor(() => expect(screen.queryByText('Loading...')).toBeNull());
  return { onClose, pass: (changes: Partial<typeof ACME>) => rerender(panel(changes)) };
}

/** Acme lists its owner, an administrator and three members, in this order. */
const [ADMIN, MEMBER] = [1, 2];
const rows = () => screen.getAllByRole('listitem');
/**
 * A missing row falls back to the document's head, where no button is found, so the test fails
 * with a query's message instead of a type error.
 */
const row = (index: number) => within(rows()[index] ?? document.head);
const pressInRow = (index: number, name: string) => fireEvent.click(row(index).getByRole('button', { name }));

/**
 * Looks inside the dialog, since the rows have buttons named "Remove" as well.
 */
async function pressInDialog(name: string): Promise<void> {
  fireEvent.click(within(await screen.findByRole('dialog')).getByRole('button', { name }));
}

// The three inner lists are the buttons of the owner's, the administrator's and the first member's
// row. That member is chen, so the last case shows that even an administrator gets no button on
// their own row.
it.each([
  ['ann', 2, [[], ['Remove admin', 'Remove'], ['Set as admin', 'Remove']]],
  ['bo', 1, [[], [], ['Remove']]],
  ['chen', 0, [[], [], []]],
  ['chen', 1, [[], [], []]],
])('offers %s in role %i only what that role may do to others', async (user, role, actions) => {
  await showMembers(user, role);
  const offered = [0, ADMIN, MEMBER].map((index) => row(index).queryAllByRole('button'));
  expect(offered.map((buttons) => buttons.map(({ textContent }) => textContent))).toEqual(actions);
});

it('draws only the rows near the view of a long roster', async () => {
  // Gives the members u0 to u9998, so the last name is "Member 9998".
  const roster = Array.from({ length: 9999 }, (_, index) => ({ uid: `u${index}`, name: `Member ${index}`, role: 0 }));
  await service().fault({ path: MEMBERS_PATH, status: 200, body: roster });
  await showMembers();
  expect(rows().length).toBeLessThan(50);

  // The factor 48 is the panel's row height: 9990 rows make 479520 pixels, which leaves the end of
  // the roster in view.
  fireEvent.scroll(screen.getByRole('list').parentElement ?? document, { target: { scrollTop: 9990 * 48 } });
  expect(rows().at(-1)).toHaveTextContent('Member 9998');
});

it('changes a role, and does nothing else meanwhile', async () => {
  const { onClose } = await showMembers();
  pressInRow(MEMBER, 'Set as admin');
  // Both this press and the one on "Back" fall within the running change and must be ignored. Two
  // "Admin" labels at the end prove it: had this one worked too, the first administrator would
  // have lost the label.
  pressInRow(ADMIN, 'Remove admin');
  press('Back');
  expect(button('Invite')).toBeDisabled();
  await screen.findByText('Role updated');
  expect(screen.getAllByText('Admin')).toHaveLength(2);
  expect(onClose).not.toHaveBeenCalled();
});

it('removes a member only after the one question is answered with yes', async () => {
  await showMembers();
  pressInRow(MEMBER, 'Remove');
  // Pressed while the question about the other member is open, so it must not open a second one.
  pressInRow(ADMIN, 'Remove');
  await pressInDialog('Cancel');
  pressInRow(MEMBER, 'Remove');
  await pressInDialog('Remove');
  await screen.findByText('Member removed');
  // Of the two questions about chen one was cancelled, so a single request is left, and it names
  // nobody else.
  expect((await service().requests(`${MEMBERS_PATH}/remove`)).map(({ body }) => body)).toEqual([{ uids: ['chen'] }]);
  expect(rows()).toHaveLength(4);
  await waitFor(() => expect(screen.queryByRole('dialog')).toBeNull());
});

it.each([200, 500])('believes the roster, not an answer of %i', async (status) => {
  await showMembers();
  // Set after the first load, which has to succeed. The 200 with an empty body stands for a reply
  // that claims success while the roster stays as it was; it must end in the same message as the
  // 500.
  await service().fault({ path: `${MEMBERS_PATH}/`, status, body: {} });
  pressInRow(MEMBER, 'Set as admin');
  await screen.findByText('Failed to update role');
  pressInRow(MEMBER, 'Remove');
  await pressInDialog('Remove');
  await screen.findByText('Failed to remove');
  expect(rows()).toHaveLength(5);
});

it.each<[string, () => unknown]>([
  ['space', () => Object.assign(ZERuv.shared, { currentSpaceId: SAMPLE_SPACES.blueLab })],
  ['login', () => signInAgainst(service(), 'ann')],
])('removes nobody when the %s changed while the question was open', async (_, change) => {
  await showMembers();
  pressInRow(MEMBER, 'Remove');
  await change();
  await pressInDialog('Remove');
  await waitFor(() => expect(screen.queryByRole('dialog')).toBeNull());
  expect(await service().requests(`${MEMBERS_PATH}/remove`)).toEqual([]);
});

it("takes the question back when the user's role changes", async () => {
  const { pass } = await showMembers();
  pressInRow(MEMBER, 'Remove');
  await screen.findByRole('dialog');
  // The space stays the same, so the panel is kept and has to withdraw the question itself.
  // "Invite" being enabled again shows that the lock went with it.
  pass({ role: 1 });
  await waitFor(() => expect(screen.queryByRole('dialog')).toBeNull());
  expect(button('Invite')).toBeEnabled();
});

it('drops the outcome of a change when the host passes another space', async () => {
  // The spy lets the real call through; it serves to wait until the reply for the old space has
  // arrived.
  const update = vi.spyOn(SpaceService.shared, 'updateMemberRole');
  const { pass } = await showMembers();
  pressInRow(MEMBER, 'Set as admin');
  pass({ space_id: SAMPLE_SPACES.blueLab, role: 0 });
  await answered(update);
  await waitFor(() => expect(rows()).toHaveLength(2));
  expect(screen.queryByRole('status')).toBeNull();
  // The new space has a view model of its own, in which no change is running.
  expect(button('Back')).toBeEnabled();
});

it('offers a retry after a failed load, and an invitation to every member', async () => {
  const clipboard = vi.spyOn(navigator.clipboard, 'write').mockResolvedValue();
  // Fails one request only, so that the retry gets the roster.
  await service().fault({ path: MEMBERS_PATH, status: 500, times: 1 });
  await showMembers('chen', 0);
  expect(screen.getByRole('alert')).toHaveTextContent('Failed to load members.');
  press('Retry');
  expect(await screen.findAllByRole('listitem')).toHaveLength(5);

  press('Invite');
  // Within the click, though the link has yet to come.
  const [item] = clipboard.mock.lastCall?.[0] ?? [];
  await screen.findByText('Invite link copied');
  expect(await (await item?.getType('text/plain'))?.text()).toContain(`${service().origin}/join/`);
});
