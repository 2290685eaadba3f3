// The beginning of a document, from the service's four answers. The work is bounded, whatever the document's size.
import { textOf } from '@/imClient/contents';
import { recordOf, textsOf } from '../payload';
import type { DocumentKind } from './documentShareCardContent';

/**
 * An html document has no case of its own, since its summary arrives as a 'doc' page.
 */
export type DocumentPreview =
  | { type: 'doc'; heading?: string; paragraphs: string[] }
  | { type: 'board'; nodes: string[] }
  | { type: 'sheet'; headers: string[]; rows: string[][] };

const MAX_PARAGRAPHS = 3;
const MAX_ROWS = 3;
const MAX_NODES = 6;
const MAX_TEXT_CHARS = 500;
const MAX_DEPTH = 20;
const MAX_BLOCK_SCAN = 200;
const SHEET_MAX_COLS = 5;
const SHEET_MAX_SCAN = 4000;
/**
 * The first group is greedy, so the last exclamation mark divides: 'a!b!0:2' is sheet 'a!b', row
 * 0, column 2.
 */
const SHEET_CELL_KEY = /^(.+)!(\d+):(\d+)$/;

/**
 * The table is built while the module loads, so the parsers have to stay hoisted function
 * declarations. As const arrows further down they would not exist yet.
 */
const PARSERS = { doc: parseDocPreview, board: parseBoardPreview, sheet: parseSheetPreview, html: adoptHtmlPreview };

/** Nothing when the document has no text to show. */
export function parsePreview(kind: DocumentKind, body: unknown): DocumentPreview | undefined {
  return PARSERS[kind](body);
}

const cut = (text: string) => text.slice(0, MAX_TEXT_CHARS);
const tidy = (value: unknown) => cut(textOf(value).trim());
const listOf = (value: unknown): unknown[] => (Array.isArray(value) ? value : []);

/**
 * Walks the tree depth first and joins the pieces without a separator. A node's own text wins over
 * its children, and the depth limit keeps a deeply nested body from exhausting the stack. The last
 * piece may overshoot, as with 450 and 400 characters, so the sum is cut once more.
 */
function collectText(node: unknown, depth = 0): string {
  if (depth > MAX_DEPTH) return '';
  const { text, content } = recordOf(node);
  if (typeof text === 'string') return cut(text);
  let joined = '';
  for (const child of listOf(content)) {
    joined += collectText(child, depth + 1);
    if (joined.length >= MAX_TEXT_CHARS) break;
  }
  return cut(joined);
}

function pageOf(heading: string | undefined, paragraphs: string[]): DocumentPreview | undefined {
  return heading || paragraphs.length > 0 ? { type: 'doc', heading, paragraphs } : undefined;
}

function parseDocPreview(body: unknown): DocumentPreview | undefined {
  let heading: string | undefined;
  const paragraphs: string[] = [];
  for (const block of listOf(recordOf(recordOf(body).doc).content).slice(0, MAX_BLOCK_SCAN)) {
    const text = collectText(block).trim();
    if (!text) continue;
    // Only the first heading with text becomes the page's heading; a later one counts as a
    // paragraph. push returns the new length, so the third paragraph ends the loop.
    if (!heading && recordOf(block).type === 'heading') heading = text;
    else if (paragraphs.push(text) === MAX_PARAGRAPHS) break;
  }
  return pageOf(heading, paragraphs);
}

function adoptHtmlPreview(body: unknown): DocumentPreview | undefined {
  const { heading, paragraphs } = recordOf(recordOf(body).preview);
  // Blank texts go before the slice, so that they don't use up one of the three places.
  return pageOf(tidy(heading) || undefined, textsOf(paragraphs).map(tidy).filter(Boolean).slice(0, MAX_PARAGRAPHS));
}

function parseBoardPreview(body: unknown): DocumentPreview | undefined {
  const { elements, scene } = recordOf(body);
  const nodes: string[] = [];
  for (const element of listOf(elements ?? recordOf(scene).elements)) {
    const text = tidy(recordOf(element).text);
    if (text && nodes.push(text) === MAX_NODES) break;
  }
  return nodes.length > 0 ? { type: 'board', nodes } : undefined;
}

interface SheetCell {
  sheet: string;
  row: number;
  column: number;
  text: string;
}

/** The upper left corner of the sheet that has most in it. */
function parseSheetPreview(body: unknown): DocumentPreview | undefined {
  const sheets = new Map<string, SheetCell[]>();
  for (const cell of cornerCells(body)) sheets.set(cell.sheet, [...(sheets.get(cell.sheet) ?? []), cell]);
  // The length counts just the cells that cornerCells let through. The sort is stable, so of two
  // equal sheets the one met first wins.
  const [cells] = [...sheets.values()].sort((a, b) => b.length - a.length);
  if (!cells) return undefined;

  const ascending = (numbers: number[]) => [...new Set(numbers)].sort((a, b) => a - b);
  const columns = ascending(cells.map(({ column }) => column));
  // Cells 0:0 'Name', 0:2 'Age' and 2:0 'Ann' give columns 0 and 2, both headers, and one row of
  // 'Ann' and an empty text. Row 1 and column 1 have no cell and are left out.
  const textsOfRow = (row: number) =>
    columns.map((column) => cells.find((cell) => cell.row === row && cell.column === column)?.text ?? '');
  const dataRows = ascending(cells.map(({ row }) => row)).filter((row) => row > 0);
  return { type: 'sheet', headers: textsOfRow(0), rows: dataRows.map(textsOfRow) };
}

function cornerCells(body: unknown): SheetCell[] {
  const all = recordOf(recordOf(body).sheetCells);
  return Object.keys(all)
    .slice(0, SHEET_MAX_SCAN)
    .flatMap((key) => {
      const [, sheet, row, column] = SHEET_CELL_KEY.exec(key) ?? [];
      const { v } = recordOf(all[key]);
      // typeof null is 'object' too, so null is dropped along with records, while 0 and false stay
      // as '0' and 'false'.
      const text = typeof v === 'object' || v === undefined ? '' : cut(String(v));
      const cell = { row: Number(row), column: Number(column), text };
      return sheet && text && cell.row <= MAX_ROWS && cell.column <= SHEET_MAX_COLS ? [{ sheet, ...cell }] : [];
    });
}
