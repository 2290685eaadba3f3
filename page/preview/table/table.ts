/** Cells are known by their place, since titles may repeat. An empty cell or row may be a hole. */
export interface Table {
  columns: string[];
  rows: (string[] | undefined)[];
}

const SAMPLE_ROWS = 50;
const WIDTH = { min: 64, max: 280, padding: 24, character: 7.5 };
/** From here on characters are about twice as wide. */
const FIRST_WIDE = '\u2e80';

export function cellText(value: string | undefined): string {
  return value?.trim() ? value : '-';
}

/** In pixels, guessed from the first rows so that it stays the same while the table scrolls. */
export function columnWidth({ columns, rows }: Table, column: number): number {
  const sample = [columns, ...rows.slice(0, SAMPLE_ROWS)].map((row) => lengthOf(row?.[column] ?? ''));
  return Math.min(WIDTH.max, Math.max(WIDTH.min, Math.ceil(Math.max(...sample) * WIDTH.character) + WIDTH.padding));
}

function lengthOf(text: string): number {
  let length = 0;
  for (const character of text.slice(0, WIDTH.max / WIDTH.character)) length += character < FIRST_WIDE ? 1 : 2;
  return length;
}
