export interface BenchRow {
  what: string;
  value: number;
  unit: string;
  /** The same measurement of the plainest thing that could be compared, taken in the same run. */
  baseline?: number;
  /** The most that is acceptable: of the ratio where there is a baseline, else of the value. Times grow on slow machines. */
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

/** What the work below takes on the machine that the limits were set on */
const WORK_MS = 16;

/** How many times as long as there all takes here. A faster machine counts as that one: networks and screens don't hurry. */
export async function measureSlowness(): Promise<number> {
  const numbers = Array.from({ length: 20_000 }, (_, id) => id);
  const records = JSON.stringify(
    numbers.map((id) => ({ id, name: `Member ${(id * 7919) % 20_000}`, at: id * 1_000_000, text: `Hello ${id}` })),
  );
  const time = await medianOf(21, async () => {
    const begun = performance.now();
    const sorted = (JSON.parse(records) as { name: string }[]).sort((a, b) => (a.name < b.name ? -1 : 1));
    if (new Map(sorted.map((record) => [record.name, record])).size !== sorted.length) throw new Error('Names repeat');
    return performance.now() - begun;
  });
  return Math.max(1, time / WORK_MS);
}

/** The rows with the limits that count on a machine so slow */
export const onMachine = (rows: readonly BenchRow[], slowness: number): BenchRow[] =>
  rows.map((row) =>
    row.unit === 'ms' && !row.baseline && row.budget !== undefined ? { ...row, budget: row.budget * slowness } : row,
  );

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
