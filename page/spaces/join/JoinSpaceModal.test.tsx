/*
 * Plays the join dialog from typed code to host callbacks against a test service. Two helpers
 * carry most tests: one signs in, renders and submits the code, the other also waits for the
 * preview and presses Join. Both return the list of host calls, which keeps filling after they
 * return, so tests can check calls and their order once the answer is in. Faults must be in place
 * before the helper that triggers the request.
 */
import { SAMPLE_SPACES } from '@service/sample/sampleIds';
import { fireEvent, render, screen, waitFor } from '@testing-library/react';
import { StrictMode } from 'react';
import { expect, it, vi } from 'vitest';
import { ZERuv } from '@/framework/app/ZERuv';
import { signInAgainst } from '@/framework/testing/serviceApp';
import { SpaceService } from '@/im/spaces/spaceService';
import { answered, button, press, serveSpaces, type } from '../testing/spaceScreens';
import { JoinSpaceModalConnected } from './JoinSpaceModalConnected';

const service = serveSpaces();
const NEED_SPACE = 'Join an Organization first';
const FULL = 'This organization is full and cannot be joined.';

/** Answers the host's calls, in their order. */
async function enterCode(user: string, code: string): Promise<string[]> {
  await signInAgainst(service(), user);
  const calls: string[] = [];
  render(<JoinSpaceModalConnected visible onSuccess={(id) => calls.push(id)} onClose={() => calls.push('close')} />, {
    wrapper: StrictMode,
  });
  // Enter in the field starts the look-up just as the Next button does.
  fireEvent.keyDown(type('Invite code', code), { key: 'Enter' });
  return calls;
}

/**
 * The Join button exists only in the preview, so finding it also proves that the look-up
 * succeeded.
 */
async function join(user: string, code: string): Promise<string[]> {
  const calls = await enterCode(user, code);
  fireEvent.click(await screen.findByRole('button', { name: 'Join' }));
  return calls;
}

// The empty body names no space, so the id has to come from the invitation that was looked up.
it('stays as it is until a join has answered, and takes the space of the invitation if the answer names none', async () => {
  await service().fault({ path: 'space/join', status: 200, body: {} });
  const calls = await join('bo', 'acme-open');
  // Escape arrives while the join is running and must not end the flow: the id still comes through
  // below, followed by a single 'close'.
  fireEvent.keyDown(document, { key: 'Escape' });
  expect(button('Enter again')).toBeDisabled();

  await screen.findByText('Joined Acme');
  expect(calls).toEqual([SAMPLE_SPACES.acme, 'close']);
  expect(screen.getByRole('textbox')).toHaveValue('');
});

// The user already belongs to this space. The host gets the id as after a fresh join, but no
// success toast appears.
it('takes a membership that exists for a success, without a word', async () => {
  const calls = await join('bo', 'acme-open');
  await waitFor(() => expect(calls).toEqual([SAMPLE_SPACES.acme, 'close']));
  expect(screen.queryByRole('status')).toBeNull();
});

it('believes the reply when the user’s list cannot be loaded', async () => {
  await service().fault({ path: 'space/my', status: 500 });
  const calls = await join('nora', 'acme-open');
  await waitFor(() => expect(calls).toEqual([SAMPLE_SPACES.acme, 'close']));
});

// Without a membership there is no id to hand over, so the host hears 'close' alone.
it('hands a join that awaits approval to the listeners', async () => {
  const onJoinApproval = vi.spyOn(ZERuv.endpoints, 'onJoinApproval');
  const calls = await join('bo', 'blue-ask');
  await waitFor(() => expect(onJoinApproval).toHaveBeenCalledExactlyOnceWith('need_approval', 'blue-ask'));
  expect(calls).toEqual(['close']);
});

// The second row holds both "already" and the term for a full space, and the latter wins. The
// third has the service's own language. The last two show that need_space counts at any status,
// even at 200 with a space id beside it.
it.each([
  [400, { msg: 'This invite was already used' }, 'This invite was already used'],
  [400, { msg: 'already SPACE_FULL' }, FULL],
  [400, { msg: '已满' }, FULL],
  [200, { status: 'need_space', space_id: 'other' }, NEED_SPACE],
  [403, { status: 'need_space' }, NEED_SPACE],
])('stays on the preview when the join answers %i %o', async (status, body, text) => {
  // Only the join is made to fail; the look-up before it still works, so the preview is reached.
  await service().fault({ path: 'space/join', status, body });
  const calls = await join('nora', 'acme-open');
  expect(await screen.findByRole('alert')).toHaveTextContent(text);
  expect(calls).toEqual([]);

  // Going back begins a new deed, which takes the old complaint away while the code stays.
  press('Enter again');
  expect(screen.getByRole('textbox')).toHaveValue('acme-open');
  expect(screen.queryByRole('alert')).toBeNull();
});

// A 404 loses its own words to a fixed text about the code. A 503 says nothing about the code and
// must not be worded as an invalid one.
it.each([
  [404, { msg: 'Gone' }, 'The invite code is invalid or expired.'],
  [503, { msg: 'Restarting' }, 'Failed to join. Please try again.'],
  [400, { msg: 'SPACE_FULL' }, FULL],
  [200, { status: 'need_space' }, NEED_SPACE],
])('stays on the code when the look-up answers %i %o', async (status, body, text) => {
  await service().fault({ path: 'space/invite', status, body });
  await enterCode('nora', 'acme-open');
  expect(await screen.findByRole('alert')).toHaveTextContent(text);
  expect(button('Next')).toBeEnabled();
});

// The dialog stays visible after Cancel, so a new code can be typed before the old look-up
// answers. Were that answer accepted, the preview would replace the text field and the check for
// 'next' would fail.
it('drops a look-up that answers after Cancel', async () => {
  const lookUp = vi.spyOn(SpaceService.shared, 'getInviteInfo');
  const calls = await enterCode('nora', 'acme-open');
  press('Cancel');
  type('Invite code', 'next');
  await answered(lookUp);
  expect(screen.getByRole('textbox')).toHaveValue('next');
  expect(calls).toEqual(['close']);
});
