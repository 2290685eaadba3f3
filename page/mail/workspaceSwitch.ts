/**
 * Stands between the user and anything that would take an unsaved mail off the screen. To let the switch pass it
 * answers with `proceed()`. To hold it, it answers false, and calls `proceed` later or never.
 */
type SwitchGuard = (proceed: () => boolean) => boolean;

const guards = new Set<SwitchGuard>();

/** Answers the removal. */
export function registerAgentMailboxSwitchGuard(guard: SwitchGuard): () => void {
  guards.add(guard);
  return () => void guards.delete(guard);
}

/** Runs the action once all guards that are registered now have let it pass. Answers whether that was at once. */
export function requestMailWorkspaceSwitch(action: () => void): boolean {
  function ask([guard, ...later]: SwitchGuard[]): boolean {
    if (guard) return guard(() => ask(later));
    action();
    return true;
  }
  return ask([...guards]);
}
