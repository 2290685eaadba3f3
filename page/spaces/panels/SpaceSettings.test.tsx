import { SAMPLE_SPACES } from '@service/sample/sampleIds';
import { fireEvent, render, screen, waitFor, within } from '@testing-library/react';
import { StrictMode } from 'react';
import { expect, it } from 'vitest';
import { signInAgainst } from '@/framework/testing/serviceApp';
import { SpaceService } from '@/im/spaces/spaceService';
import { press, serveSpaces, type, watchClipboard } from '../testing/spaceScreens';
import { SpaceSettings } from './SpaceSettings';

const service = serveSpaces();

async function showSettings(user: string) {
  await signInAgainst(service(), user);
  const calls: string[] = [];
  const host = {
    onClose: () => calls.push('close'),
    onMembersClick: () => calls.push('members'),
    onSpaceUpdated: () => calls.push('updated'),
  };
  const panel = async (id: string) => <SpaceSettings space={await SpaceService.shared.getSpace(id)} {...host} />;
  const { rerender } = render(await panel(SAMPLE_SPACES.acme), { wrapper: StrictMode });
  return { calls, pass: async (id: string) => rerender(await panel(id)) };
}

const EDITING = ['Save changes', 'Generate invite link'];
const FOR_ALL = ['Member management', 'Leave organization'];

it.each([
  ['ann', [...EDITING, ...FOR_ALL, 'Disband organization'], false],
  ['bo', [...EDITING, ...FOR_ALL], false],
  ['chen', FOR_ALL, true],
])('offers %s what the role allows', async (user, labels, disabled) => {
  await showSettings(user);
  const [, ...buttons] = screen.getAllByRole('button');
  expect(buttons.map(({ textContent }) => textContent.trim())).toEqual(labels);
  expect(screen.getAllByRole<HTMLInputElement>('textbox').map((field) => field.disabled)).toEqual([disabled, disabled]);
});

it('saves trimmed texts within their limits, and keeps what was typed when that fails', async () => {
  const { calls } = await showSettings('bo');
  type('Name', ' ');
  press('Save changes');
  await screen.findByText('Name is required');

  await service().fault({ method: 'PUT', path: 'space/', status: 500, times: 1 });
  type('Name', ' Acme Ltd ');
  type('Description', `${'x'.repeat(199)}🙂 and more`);
  press('Save changes');
  await screen.findByText('Save failed');
  press('Save changes');
  await screen.findByText('Saved');

  const saved = await SpaceService.shared.getSpace(SAMPLE_SPACES.acme);
  expect(saved).toMatchObject({ name: 'Acme Ltd', description: 'x'.repeat(199) });
  expect(calls).toEqual(['updated']);
});

it("shows another space's own texts", async () => {
  const { pass } = await showSettings('ann');
  await pass(SAMPLE_SPACES.blueLab);
  expect(screen.getByRole('textbox', { name: 'Name' })).toHaveValue('Blue Lab');
});

it('makes an invitation and copies its link', async () => {
  const clipboard = watchClipboard();
  await showSettings('bo');
  press('Generate invite link');
  const { value: code } = await screen.findByRole<HTMLInputElement>('textbox', { name: 'Invite code:' });
  press('Copy invite link');
  await screen.findByText('Invite link copied');
  expect(clipboard).toHaveBeenCalledExactlyOnceWith(`${service().origin}/join/${code}`);
});

it.each([
  ['bo', 'Leave organization', 'OK', 'Left organization', false],
  ['ann', 'Disband organization', 'Disband organization', 'Organization disbanded', false],
  // The service doesn't let an owner leave.
  ['ann', 'Leave organization', 'OK', 'Operation failed', true],
])('lets %s confirm "%s"', async (user, action, yes, text, stays) => {
  const { calls } = await showSettings(user);
  press(action);
  fireEvent.click(within(await screen.findByRole('dialog')).getByRole('button', { name: yes }));
  await screen.findByText(text);
  await waitFor(() => expect(screen.queryByRole('dialog')).toBeNull());
  expect(calls).toEqual(stays ? [] : ['updated', 'close']);
  expect((await SpaceService.shared.getMySpaces()).some(({ name }) => name === 'Acme')).toBe(stays);
});
