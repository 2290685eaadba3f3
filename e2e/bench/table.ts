export interface BenchRow {
  what: string;
  value: number;
  unit: string;
  /** The same measurement of the plainest thing that could be compared, taken in the same run. */
  baseline?: number;
  /** The most that is acceptable: of the ratio where there is a baseline, else of the value. */
  budget?: number;
}

export function median(values: readonly number[]): number {
  return values.toSorted((a, b) => a - b)[Math.floor(values.length / 2)] ?? Number.NaN;
}

/** Measures that many times, one after another. Runs count from 1. */
export async function medianOf(runs: number, measure: (run: number) => Promise<number>): Promise<number> {
  const values: number[] = [];
  while (values.length < runs) values.push(await measure(values.length + 1));
  return median(values);
}

export function isOverBudget({ value, baseline, budget }: BenchRow): boolean {
  return budget !== undefined && (baseline ? value / baseline : value) > budget;
}

const figure = (value: number) => value.toLocaleString('en-US', { maximumSignificantDigits: 3 });

function cellsOf(row: BenchRow): string[] {
  const { what, value, unit, baseline, budget } = row;
  const limit = budget === undefined ? '' : `${figure(budget)} ${baseline ? '×' : unit}`;
  return [
    what,
    `${figure(value)} ${unit}`,
    baseline ? `${figure(baseline)} ${unit}` : '',
    baseline ? `${(value / baseline).toFixed(2)} ×` : '',
    isOverBudget(row) ? `OVER ${limit}` : limit,
  ];
}

export function formatTable(name: string, rows: readonly BenchRow[]): string {
  const lines = [[name, 'measured', 'baseline', 'ratio', 'budget'], ...rows.map(cellsOf)];
  const width = (column: number) => Math.max(...lines.map((cells) => cells[column]?.length ?? 0));
  return lines
    .map((cells) => cells.map((cell, at) => (at === 0 ? cell.padEnd(width(at)) : cell.padStart(width(at)))).join('   '))
    .join('\n');
}
