// The marks that a summary's text carries: [3] for a cited message or passage, [P2] for a participant's report.

/** In the plain form. The brackets of a link are none. */
export const CITATION_MARKER = /\[(\d+)\](?!\()/g;
export const TEAM_MARKER = /\[P(\d{1,3})\]/g;

const DIGITS = String.raw`\s*([\d０-９]{1,5})\s*`;
const ALTERNATE_MARKER = new RegExp(String.raw`(?:【${DIGITS}】|［${DIGITS}］)(?!\()`, 'g');
const COMPOUND_MARKER = /\[([ \t]*\d[\d \t,，;；\-–—]*)\](?!\()/g;
const RANGE = /^(\d+)(?:[ \t]*[-–—][ \t]*(\d+))?$/;

/** Of consecutive numbers, from which a label writes a run as a range. */
const RANGE_THRESHOLD = 3;
/** What one list or range may stand for. */
const MAX_CITATION_GROUP_SIZE = 128;
const MAX_NUMBER = 99_999;

type Numbers = ReadonlySet<number>;

/** Writes each list, range or full-width form of known numbers as plain markers, and leaves the others alone. */
export function normalizeCitationMarkersForDisplay(text: string, known: Numbers): string {
  return text
    .replace(ALTERNATE_MARKER, (marker, lenticular?: string, square?: string) => {
      const number = Number(normalizeDigits(lenticular ?? square ?? ''));
      return known.has(number) ? `[${number}]` : marker;
    })
    .replace(COMPOUND_MARKER, (marker, content: string) => {
      if (/^\d+$/.test(content)) return marker;
      return (
        readNumbers(content, known)
          ?.map((number) => `[${number}]`)
          .join('') ?? marker
      );
    });
}

function normalizeDigits(text: string): string {
  return text.replace(/[０-９]/g, (digit) => String.fromCharCode(digit.charCodeAt(0) - '０'.charCodeAt(0) + 48));
}

/** Nothing unless each part is a number or a range, and each number is known. */
function readNumbers(list: string, known: Numbers): number[] | undefined {
  const numbers: number[] = [];
  for (const part of list.split(/[,，]/)) {
    const [, first, last = first] = RANGE.exec(part.trim()) ?? [];
    const [start, end] = [Number(first), Number(last)];
    const isRange = start >= 1 && start <= end && end <= MAX_NUMBER;
    if (!isRange || numbers.length + end - start + 1 > MAX_CITATION_GROUP_SIZE) return undefined;
    for (let number = start; number <= end; number++) numbers.push(number);
  }
  return numbers.every((number) => known.has(number)) ? [...new Set(numbers)] : undefined;
}

/** "1,3" as it stands, and longer lists in order, such as "1-4,7". */
export function formatGroupLabel(numbers: readonly number[]): string {
  if (numbers.length <= RANGE_THRESHOLD) return numbers.join(',');
  const runs: number[][] = [];
  for (const number of [...new Set(numbers)].sort((a, b) => a - b)) {
    const run = runs.at(-1);
    if (run?.at(-1) === number - 1) run.push(number);
    else runs.push([number]);
  }
  return runs.map((run) => (run.length < RANGE_THRESHOLD ? run.join(',') : `${run[0]}-${run.at(-1)}`)).join(',');
}
