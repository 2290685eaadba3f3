/*
 * Exercises the space list through its rendered text and buttons, against a test service rather
 * than a mocked view model. The cases sign a sample user in and render through showList, which
 * gathers the names passed to onSelect. Faults are put on the service just before the request that
 * is to fail, so the first load still succeeds.
 */
import { SAMPLE_SPACES } from '@service/sample/sampleIds';
import { act, fireEvent, render, screen, waitFor } from '@testing-library/react';
import { createRef, StrictMode } from 'react';
import { expect, it, vi } from 'vitest';
import { signInAgainst } from '@/framework/testing/serviceApp';
import { button, forbidCreatingSpaces, press, serveSpaces, type, watchClipboard } from '../testing/spaceScreens';
import { SpaceList } from './SpaceList';
import type { SpaceListVM } from './SpaceListVM';

const service = serveSpaces();

async function showList(user: string, selectedSpaceId?: string) {
  await signInAgainst(service(), user);
  const ref = createRef<Pick<SpaceListVM, 'loadSpaces'>>();
  const selected: string[] = [];
  const onSelect = ({ name }: { name: string }) => selected.push(name);
  render(<SpaceList ref={ref} selectedSpaceId={selectedSpaceId} onSelect={onSelect} onCreateClick={vi.fn()} />, {
    wrapper: StrictMode,
  });
  // The spinner has the status role, so its absence means that the first load has ended and the
  // rows can be pressed.
  await waitFor(() => expect(screen.queryByRole('status')).toBeNull());
  return { ref, selected };
}

// The second user has two spaces, so none is picked for her. In the first case the heading stays
// at "Switch organization" although Acme was reported, because the test's host never passes the
// chosen id back.
it.each([
  ['bo', undefined, ['Acme'], 'Switch organization'],
  ['bo', SAMPLE_SPACES.acme, [], 'Acme'],
  ['ann', undefined, [], 'Switch organization'],
])('selects by itself only a single space that the host has not chosen, case %#', async (user, id, names, title) => {
  expect((await showList(user, id)).selected).toEqual(names);
  expect(screen.getByRole('heading')).toHaveTextContent(title);
});

it('keeps its rows when a load fails, and follows the permission to create', async () => {
  const { ref, selected } = await showList('ann');
  await service().fault({ path: 'space/my', status: 500 });
  expect(await act(async () => ref.current?.loadSpaces())).toHaveLength(2);
  press('Blue Lab 2 members');
  expect(selected).toEqual(['Blue Lab']);

  const create = button(/^Create organization/);
  forbidCreatingSpaces();
  expect(create).not.toBeInTheDocument();
});

it('hands out an invitation without choosing the row, and confirms only what was copied', async () => {
  const clipboard = watchClipboard().mockRejectedValueOnce(new Error('Not allowed'));
  // Some chosen id is needed here: bo has a single space, which would otherwise be selected on
  // load and spoil the empty list expected at the end.
  const { selected } = await showList('bo', 'another');
  await service().fault({ method: 'POST', path: 'space/', status: 500, times: 1 });
  press('Invite members');
  await screen.findByText('Failed to create invite link');

  press('Invite members');
  const { value: code } = await screen.findByRole<HTMLInputElement>('textbox', { name: 'Invite code' });
  press('Copy');
  await screen.findByText('Copy failed');
  press('📋 Copy invite link');
  await screen.findByText('Invite link copied');
  // Both writes were attempted, the first being the rejected one: the field copies the bare code,
  // the button the whole link.
  expect(clipboard.mock.calls).toEqual([[code], [`${service().origin}/join/${code}`]]);
  expect(screen.queryByText('Invite code copied')).toBeNull();
  expect(selected).toEqual([]);
});

it('selects the space that its own dialog joined, once', async () => {
  const { selected } = await showList('nora');
  press(/^Join organization/);
  fireEvent.keyDown(type('Invite code', 'acme-open'), { key: 'Enter' });
  fireEvent.click(await screen.findByRole('button', { name: 'Join' }));
  await screen.findByRole('button', { name: 'Acme 6 members' });
  expect(selected).toEqual(['Acme']);
});
