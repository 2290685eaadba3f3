/*
 * Checks the wording of the join toast for each kind of target, and that its button calls the
 * switch callback and dismisses it.
 */
import { act, fireEvent, screen } from '@testing-library/react';
import { expect, it, vi } from 'vitest';
import { type JoinSuccess, showJoinSuccessToast } from './showJoinSuccessToast';

// Each row overrides the defaults given below, where entity and space share a name and so read as
// the space itself.
it.each<[Partial<JoinSuccess>, string]>([
  [{}, '✅ Joined the "Acme" organization'],
  [{ kind: 'group' }, '✅ Joined "Acme" group chat'],
  [{ entityName: 'Design' }, '✅ Joined "Design"'],
  [{ crossSpace: true }, '✅ Joined the "Acme" organizationSwitch there →'],
  [
    { crossSpace: true, entityName: 'Design' },
    '✅ Joined "Design" group chat📍 In the "Acme" organizationSwitch there →',
  ],
])('words %o', async (join, text) => {
  act(() => showJoinSuccessToast({ entityName: 'Acme', spaceName: 'Acme', crossSpace: false, onSwitch() {}, ...join }));
  // `textContent` joins message, description and button label without separators, hence
  // "organizationSwitch".
  expect((await screen.findByRole('status')).textContent).toBe(text);
});

it('switches to the other space and goes', async () => {
  const onSwitch = vi.fn();
  // A duration of 0 is passed on as it is, since `??` replaces only a missing value.
  act(() => showJoinSuccessToast({ entityName: 'Acme', spaceName: 'Acme', crossSpace: true, onSwitch, duration: 0 }));
  await act(async () => fireEvent.click(screen.getByRole('button', { name: 'Switch there →' })));
  expect(onSwitch).toHaveBeenCalledOnce();
  await expect.poll(() => screen.queryByRole('status')).toBeNull();
});
