const GAP = 8;
/** For "...+" and a number of two digits. */
const BADGE_WIDTH = 48;

/** How many chips of these widths stand on one line. Unless that is all, a badge that counts the others follows. */
export function countFittingChips(widths: readonly number[], lineWidth: number): number {
  let end = -GAP;
  const ends = widths.map((width) => {
    end += GAP + width;
    return end;
  });
  if (end <= lineWidth) return widths.length;
  return ends.filter((chipEnd) => chipEnd + GAP + BADGE_WIDTH <= lineWidth).length;
}
