/** Analytics must never disturb the page: whatever fails in here is swallowed. */
export function guarded<T>(step: () => T): T | undefined {
  try {
    return step();
  } catch {
    return undefined;
  }
}
