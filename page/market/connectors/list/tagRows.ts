import type { McpTag } from '../records';

/** The tags on offer, the most used first. A selected one stays in view when the search doesn't find it. */
export function tagRows(selected: readonly string[], found: readonly McpTag[]): string[] {
  const counts = new Map([
    ...selected.map((name) => [name, 0] as const),
    ...found.map(({ name, count = 0 }) => [name, count] as const),
  ]);
  return [...counts].sort(([a, countA], [b, countB]) => countB - countA || a.localeCompare(b)).map(([name]) => name);
}
