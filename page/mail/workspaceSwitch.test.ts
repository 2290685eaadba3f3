// @vitest-environment node
import { expect, it, onTestFinished, vi } from 'vitest';
import { registerAgentMailboxSwitchGuard, requestMailWorkspaceSwitch } from './workspaceSwitch';

// A guard that returns false holds the switch and keeps proceed, with which it can let the switch
// go on later.
it('goes on after a hold with the guards that were there at the request', () => {
  const action = vi.fn();
  const held: (() => boolean)[] = [];
  const second = vi.fn((proceed: () => boolean) => proceed());
  const removals = [
    registerAgentMailboxSwitchGuard((proceed) => {
      held.push(proceed);
      return false;
    }),
    registerAgentMailboxSwitchGuard(second),
  ];

  const passed = requestMailWorkspaceSwitch(action);
  // Both guards go and one that refuses comes before the hold ends. If proceed looked up the
  // guards anew, that one would stop the action.
  for (const remove of removals) remove();
  onTestFinished(registerAgentMailboxSwitchGuard(() => false));
  expect(passed).toBe(false);
  expect(second).not.toHaveBeenCalled();
  expect(action).not.toHaveBeenCalled();

  expect(held[0]?.()).toBe(true);
  expect(second).toHaveBeenCalledOnce();
  expect(action).toHaveBeenCalledOnce();
});
