/**
 * Indexes request rules by method and matches paths against their patterns segment by segment.
 * Building the index does the ranking, so a lookup only filters one method's list and its first
 * hit is the best one.
 */
export interface RequestRule {
  method: string;
  /** A segment that begins with ":" stands for any one segment. */
  path: string;
}

/** The rules of each method, the most exact pattern first and in table order among equals. */
export type RequestIndex<Rule> = ReadonlyMap<string, readonly (Rule & { segs: string[] })[]>;

/**
 * Empty segments are dropped, so `/a//1/` matches like `/a/1`.
 */
const segmentsOf = (path: string) => path.split('/').filter(Boolean);
const isWild = (segment: string) => segment.startsWith(':');

export function buildRequestIndex<Rule extends RequestRule>(rules: readonly Rule[]): RequestIndex<Rule> {
  // `map` makes a new array, so sorting leaves the caller's table alone, and the stable sort keeps
  // table order among equals.
  const entries = rules
    .map((rule) => ({ ...rule, segs: segmentsOf(rule.path) }))
    .sort((a, b) => a.segs.filter(isWild).length - b.segs.filter(isWild).length);
  const index = new Map<string, typeof entries>();
  for (const entry of entries) {
    const method = entry.method.toUpperCase();
    index.set(method, [...(index.get(method) ?? []), entry]);
  }
  return index;
}

export function matchingRules<Rule>(index: RequestIndex<Rule>, method: string, path: string): Rule[] {
  const segments = segmentsOf(path);
  return index.get(method.toUpperCase() || 'GET')?.filter(({ segs }) => pathMatches(segs, segments)) ?? [];
}

function pathMatches(pattern: string[], segments: string[]): boolean {
  return pattern.length === segments.length && pattern.every((wanted, at) => isWild(wanted) || wanted === segments[at]);
}

/**
 * The base serves only to parse relative URLs. Query and host are left out, and an unparsable URL
 * gives an empty path.
 */
export function rawPathname(url: string): string {
  return URL.parse(url, 'https://placeholder.invalid')?.pathname ?? '';
}
