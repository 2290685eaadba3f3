import type { CSSProperties } from 'react';

/** Hands values to the style sheet. React sets custom properties, but its style type doesn't know them. */
export function styleVariables(variables: Record<`--vz-${string}`, string | number>): CSSProperties {
  return variables;
}
