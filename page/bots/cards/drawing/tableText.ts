import { textOf } from '@/imClient/contents';
import type { JsonObject } from '@/imClient/frames';
import { recordsOf } from '@/messages/payload';

type IsShown = (node: JsonObject) => boolean;

/** What shows of a table, as a spreadsheet pastes it: tabs between the cells, line feeds between the rows. */
export function extractTableText(table: JsonObject, isShown: IsShown = (node) => node.isVisible !== false): string {
  const shown = (list: unknown) => recordsOf(list).filter(isShown);
  const textOfItems = ({ items }: JsonObject): string => joinWords(shown(items).map(extractTextFromElement));

  function extractTextFromElement(element: JsonObject): string {
    switch (element.type) {
      case 'TextBlock':
        return textOf(element.text);
      case 'RichTextBlock':
        return shown(element.inlines)
          .map((inline) => textOf(inline.text))
          .join('');
      case 'FactSet':
        return joinWords(recordsOf(element.facts).map(textOfFact));
      case 'Container':
        return textOfItems(element);
      case 'ColumnSet':
        return joinWords(shown(element.columns).map(textOfItems));
      case 'Image':
        return textOf(element.altText);
      default:
        return '';
    }
  }

  if (!isShown(table)) return '';
  const rows = shown(table.rows).map((row) => shown(row.cells).map(textOfItems).join('\t'));
  // A tab at the start stays: without it the heads beside an empty corner would stand over the wrong columns.
  return rows
    .join('\n')
    .replace(/^\s*\n/, '')
    .trimEnd();
}

function textOfFact({ title, value }: JsonObject): string {
  return [textOf(title), textOf(value)].filter(Boolean).join(': ');
}

function joinWords(texts: string[]): string {
  return texts.join(' ').replace(/\s+/g, ' ').trim();
}
