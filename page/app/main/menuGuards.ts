/** Runs `proceed` at once and answers true, or answers false and runs it later or never. */
export type SwitchGuard = (proceed: () => void) => boolean;

/** Going to the mailbox cannot lose a mail, so no guard is asked. Answers whether the change ran at once. */
export function requestGuardedMenuChange(targetId: string, guard: SwitchGuard, apply: () => void): boolean {
  if (targetId !== 'mail') return guard(apply);
  apply();
  return true;
}

/** The after-step is about to replace what the menu shows, so it needs the guard's leave even without a change. */
export function requestProgrammaticMenuChange(
  currentId: string | undefined,
  targetId: string,
  guard: SwitchGuard,
  apply: () => void,
  afterSwitch?: () => void,
): boolean {
  if (targetId === currentId) return guard(() => afterSwitch?.());
  return requestGuardedMenuChange(targetId, guard, () => {
    apply();
    afterSwitch?.();
  });
}
