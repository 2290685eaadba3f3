/*
 * Checks how the current space follows the lists that the service returns, the user's choices and
 * the wishes of other code. The service is replaced by promises that a test settles by number, so
 * answers can come late, out of order or as errors. What counts is the space held in memory, its
 * copies in storage, the two recorded events and the notices on the screen.
 */
import { SHELL_DOCUMENT_URL } from '@shared/shellDocument';
import { screen, waitFor } from '@testing-library/react';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { ZERuv } from '@/framework/app/ZERuv';
import { holdUnfinished } from '@/framework/leaving/testing/holdUnfinished';
import { connectApp, reloadApp, resetApp, signInApp } from '@/framework/testing/testApp';
import { recordNavigations, stubShell } from '@/framework/testing/testWindow';
import type { SpaceRecord } from '@/im/spaces/spaceRecords';
import { SpacesVM } from './SpacesVM';
import { spaceManagementAction } from './spaceManagement';
import { mounted, recordEvents } from './testing/mainWindow';

/**
 * Role 0 manages nothing; the last test shows that 1 and 2 do.
 */
const space = (id: string): SpaceRecord => ({
  space_id: id,
  name: `Space ${id}`,
  member_count: 1,
  max_users: 0,
  role: 0,
});
const [a, b, c] = [space('a'), space('b'), space('c')];

beforeEach(() => signInApp({ uid: 'ann', token: 't' }));
afterEach(() => resetApp());

/** The view model with a service whose answers the test gives, each when it likes. */
function open() {
  // One entry for each load, in the order of the calls. Mounting makes request 0, and both loaders
  // share the numbering.
  const requests: ((answer: SpaceRecord[] | Error) => void)[] = [];
  const load = () =>
    new Promise<SpaceRecord[]>((resolve, reject) => {
      requests.push((answer) => (answer instanceof Error ? reject(answer) : resolve(answer)));
    });
  async function answer(request: number, spaces: SpaceRecord[] | Error) {
    requests[request]?.(spaces);
    // A timer fires only after the promise callbacks already queued, so the model has dealt with
    // the answer when this returns.
    await new Promise((settled) => setTimeout(settled));
  }
  // Recording starts before the model is mounted, so that nothing it emits on mounting is missed.
  const changes = recordEvents('space-changed');
  const ready = recordEvents('space-ready');
  return { vm: mounted(new SpacesVM({ first: load, again: load })), answer, requests, changes, ready };
}

// The current space is kept if the list has it, without a change event. Otherwise the last one is
// taken, and if that is gone too, the first of the list: with both 'gone', a. The ready event
// comes in each case.
it.each([
  { current: 'b', last: 'c', chosen: b, announced: [] },
  { current: 'gone', last: 'c', chosen: c, announced: [c] },
  { current: 'gone', last: 'gone', chosen: a, announced: [a] },
])('starts in $chosen.space_id when $current is current and $last was last', async (start) => {
  ZERuv.shared.currentSpaceId = start.current;
  localStorage.setItem('zuno:last-space:ann', start.last);
  const joined = { spaceId: start.chosen.space_id, spaceName: 'Acme', crossSpace: true };
  sessionStorage.setItem('pendingJoinSuccessNotice', JSON.stringify(joined));
  const { answer, changes, ready } = open();
  await answer(0, [a, b, c]);

  expect([changes, ready]).toEqual([start.announced, [start.chosen]]);
  expect(localStorage.getItem('zuno:last-space:ann')).toBe(start.chosen.space_id);
  // Nobody is offered the way to where they are.
  expect((await screen.findByRole('status')).textContent).toBe('✅ Joined the "Acme" organization');
});

// With an empty list the id is cleared and the check is marked as not done, in memory, and both
// stored ids are removed. No space is announced as ready.
it('hands a user who has lost the last space back to the gate', async () => {
  Object.assign(ZERuv.shared, { currentSpaceId: 'a', spaceChecked: true });
  for (const key of ['currentSpaceId', 'zuno:last-space:ann']) localStorage.setItem(key, 'a');
  const { answer, ready } = open();
  await answer(0, []);

  expect([ZERuv.shared.currentSpaceId, ZERuv.shared.spaceChecked, ready]).toEqual(['', false, []]);
  expect(['currentSpaceId', 'zuno:last-space:ann'].map((key) => localStorage.getItem(key))).toEqual([null, null]);
});

// Request 0 is still open when the choice makes request 1. The space is announced first with an
// empty name, as no list has it yet, then with its record. The older answer arrives last and lacks
// c; taken over, it would undo both the choice and the list.
it('announces a space that is not listed yet twice, and lets no late list undo the choice', async () => {
  const { vm, answer, changes } = open();
  vm.handleSwitcherChoice('c');
  await answer(1, [a, c]);
  await answer(0, [a]);

  expect(changes).toEqual([{ space_id: 'c', name: '' }, c]);
  expect([ZERuv.shared.currentSpaceId, vm.allSpaces]).toEqual(['c', [a, c]]);
});

// The answer to the switch arrives after the dialog was opened, and must not close it.
it('leaves a dialog alone that the user has opened since the switch', async () => {
  const { vm, answer } = open();
  await answer(0, [a, b]);
  vm.handleSwitcherChoice('b');
  vm.showDialog('join');
  await answer(1, [a, b]);
  expect(vm.dialog).toBe('join');
});

it('keeps a switch whose list could not be loaded again, and says so until it can', async () => {
  const { vm, answer, requests } = open();
  await answer(0, [a, b]);
  vm.handleSwitcherChoice('a');
  // Choosing the space one is in already loads nothing, so request 0 is still the only one.
  expect(requests).toHaveLength(1);

  vm.handleSwitcherChoice('b');
  await answer(1, new Error('offline'));
  expect((await screen.findByRole('alert')).textContent).toContain('Failed to refresh organization list');
  // The failed load doesn't take the switch back, neither in memory nor in storage.
  expect([ZERuv.shared.currentSpaceId, localStorage.getItem('currentSpaceId')]).toEqual(['b', 'b']);
  vm.renew();
  await answer(2, [a, b]);
  await expect.poll(() => screen.queryByRole('alert')).toBeNull();
});

// The list that the switch loads lacks its own target. The user lands in a, and the notice can
// still name the lost space from the list before.
it('leads on from a space that turns out to be lost at the switch to it', async () => {
  const { vm, answer } = open();
  await answer(0, [a, b]);
  vm.handleSwitcherChoice('b');
  await answer(1, [a]);
  await screen.findByText('You are no longer a member of Space b.');
  expect([ZERuv.shared.currentSpaceId, vm.allSpaces]).toEqual(['a', [a]]);
});

// The switch to b is held and never let go, so a stays current. The list is loaded all the same,
// or b would be missing from the switcher.
it('lists a space that was added, also when the user stays with what is unfinished in the present one', async () => {
  const { vm, answer } = open();
  await answer(0, [a]);
  holdUnfinished();
  vm.handleSpaceAdded('b');
  await answer(1, [a, b]);
  expect([ZERuv.shared.currentSpaceId, vm.allSpaces]).toEqual(['a', [a, b]]);
});

// A space that stays current is announced again when its name or role differs: first a, then
// renamed, then managed. When it is missing from the list, the model moves to b and that move
// loads once more, as request 4. That is why the following renewal is request 5, and its empty
// list clears the space and the stored id.
it('shows the new name of the space and the user’s new role, and leaves one that is no longer the user’s, as soon as it hears of it', async () => {
  const { vm, answer, changes } = open();
  await answer(0, [a, b]);
  const renamed = { ...a, name: 'Renamed' };
  const managed = { ...renamed, role: 1 };
  // The window is looked at again.
  document.dispatchEvent(new Event('visibilitychange'));
  await answer(1, [renamed, b]);
  vm.renew();
  await answer(2, [managed, b]);
  expect(changes).toEqual([a, renamed, managed]);

  vm.renew();
  await answer(3, [b]);
  await screen.findByText('You are no longer a member of Renamed.');
  expect([ZERuv.shared.currentSpaceId, localStorage.getItem('zuno:last-space:ann')]).toEqual(['b', 'b']);
  await answer(4, [b]);

  vm.renew();
  await answer(5, []);
  expect([ZERuv.shared.currentSpaceId, localStorage.getItem('zuno:last-space:ann')]).toEqual(['', null]);
});

it('follows a named space only into one of the user’s own', async () => {
  const { vm, answer } = open();
  await answer(0, [a, b]);
  vm.handleSwitcherChoice('a');
  // The action runs in each case, and synchronously, or `seen` would still be undefined on return.
  // An unknown or absent name leaves the user in a; for 'b' the switch comes before the action.
  const spacesAtAction = ['stranger', undefined, 'b'].map((named) => {
    let seen: string | undefined;
    ZERuv.enterSpace?.(named, () => {
      seen = ZERuv.shared.currentSpaceId;
    });
    return seen;
  });
  expect(spacesAtAction).toEqual(['a', 'a', 'b']);
});

it('drops a held switch that another one has overtaken', async () => {
  const { vm, answer } = open();
  await answer(0, [a, b, c]);
  const waiting = holdUnfinished();
  vm.handleSwitcherChoice('b');
  await waitFor(() => expect(waiting).toHaveLength(1));
  vm.handleSwitcherChoice('c');
  await waitFor(() => expect(waiting).toHaveLength(2));
  expect(ZERuv.shared.currentSpaceId).toBe('a');

  // Reversed, so the later switch to c is let go first. The one to b follows and must do nothing,
  // or the user would end in the space chosen earlier.
  for (const proceed of waiting.reverse()) proceed();
  expect(ZERuv.shared.currentSpaceId).toBe('c');
});

// The dialog is already open when the configuration changes, so the model has to react to the
// change and not just to the next opening.
it('closes the dialog that creates a space when the configuration forbids that', () => {
  const { vm } = open();
  vm.showDialog('create');
  ZERuv.remoteConfig.disableUserCreateSpace = true;
  ZERuv.remoteConfig.notifyConfigChangeListeners();
  expect(vm.dialog).toBeUndefined();
});

// One managed space among several is enough. In the tab the current space goes into the query,
// encoded, so 'a b' becomes 'a%20b'. In the shell there is no action until the app is connected to
// a server, whose origin the address is built from; it then opens outside, and the tab itself
// navigates nowhere.
it('opens the administration in the tab, from the shell in the browser, and only for those who manage', () => {
  const navigations = recordNavigations();
  ZERuv.shared.currentSpaceId = 'a b';
  expect(spaceManagementAction([{ role: 0 }])).toBeUndefined();
  spaceManagementAction([{ role: 0 }, { role: 2 }])?.();
  expect(navigations.splice(0)).toEqual(['assign /admin/space?spaceId=a%20b']);

  const openExternal = vi.fn(async () => ({ ok: true }));
  stubShell({ zunoDesktop: { links: { openExternal } } });
  reloadApp(SHELL_DOCUMENT_URL);
  expect(spaceManagementAction([{ role: 1 }])).toBeUndefined();
  connectApp('https://chat.example/v1/');
  spaceManagementAction([{ role: 1 }])?.();
  expect([openExternal.mock.calls, navigations]).toEqual([[['https://chat.example/admin/space']], []]);
});
