import { type CellObject, SSF, utils } from '@e965/xlsx';
import { format, isDateFormat, isValidFormat } from 'numfmt';

type Print = (value: number) => string;

/** The usual formats follow the country of whoever reads the sheet. The American ones could be read either way round. */
const DATE_FORMATS = new Map([
  ['m/d/yy', 'yyyy/m/d'],
  ['m/d/yy h:mm', 'yyyy/m/d h:mm'],
]);
/** Spreadsheet programs take no longer ones, and a stranger's could keep the formatter busy for minutes. */
const LONGEST_FORMAT = 255;
/** Hours, minutes or seconds that count on beyond a day. */
const DURATION = /\[(?:h+|m+|s+)\]/i;
/** The language of a number would bring separators of its own into the column. */
const NUMBER_LANGUAGE = /(\[\$[^\]-]*)-[^\]]*/g;
/** A letter of its own in a number, as in "0 kg", while the formatter takes it for an era. */
const LOOSE_G = /("[^"]*"|\[[^\]]*\]|\\.)|g(?!eneral)/g;
/** The formatter leaves it as it is. */
const CHINESE_HALF_DAY = '上午/下午';
const DAYS_BEFORE_1904 = 1462;

/** Answers how a sheet shows a cell. What has no format, or one that nobody knows, keeps the reader's own text. */
export function cellPrinter(date1904 = false): (cell: CellObject) => string {
  const printers = new Map<string, Print | undefined>();
  return (cell) => {
    const text = utils.format_cell(cell);
    if (cell.t !== 'n') return text;
    const value = Number(cell.v);
    const code = cell.z === undefined ? unnamedFormat(value, text, date1904) : String(cell.z);
    if (!printers.has(code)) printers.set(code, printerOf(code, date1904));
    try {
      return printers.get(code)?.(value) ?? text;
    } catch {
      return text;
    }
  };
}

function printerOf(code: string, date1904: boolean): Print | undefined {
  if (code === 'General' || code.length > LONGEST_FORMAT || code.includes(CHINESE_HALF_DAY)) return undefined;
  if (!isValidFormat(code)) return undefined;
  if (!isDateFormat(code)) {
    const plain = code.replace(NUMBER_LANGUAGE, '$1').replace(LOOSE_G, (_, kept) => kept ?? '\\g');
    return (value) => format(plain, value);
  }
  if (DURATION.test(code)) return (value) => (value < 0 ? `-${format(code, -value)}` : format(code, value));
  const usual = DATE_FORMATS.get(code) ?? code;
  // Beyond all dates the value is printed, which the days that were added would change.
  if (date1904) return (value) => format(usual, value + DAYS_BEFORE_1904, { dateErrorThrows: true });
  return (value) => format(usual, value);
}

/** The reader doesn't tell the format of the first cell that has one of those known by number only. */
function unnamedFormat(value: number, text: string, date1904: boolean): string {
  const formats = [...DATE_FORMATS.keys()];
  return formats.find((code) => SSF.format(code, value, { date1904 }) === text) ?? 'General';
}
