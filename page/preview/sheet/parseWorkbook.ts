import { type CellObject, read, utils, type WorkSheet } from '@e965/xlsx';
import type { Table } from '../table/table';

export interface Sheet extends Table {
  name: string;
}

/** The sheets of a workbook or of a file of comma-separated values, each cell as the sheet shows it. */
export function parseWorkbook(bytes: Uint8Array): Sheet[] {
  const workbook = read(bytes, {
    type: 'array',
    dense: true,
    codepage: 65001,
    // In a text file 007 stays 007.
    raw: true,
    // A tiny file may claim a million rows.
    nodim: true,
    cellFormula: false,
    cellHTML: false,
  });
  return workbook.SheetNames.map((name) => ({ name, ...tableOf(workbook.Sheets[name]) }));
}

/** Only filled cells are visited and kept, so the empty rows and columns at the end fall away. */
function tableOf(sheet: WorkSheet | undefined): Table {
  const cells: (CellObject[] | undefined)[] = sheet?.['!data'] ?? [];
  const filled: Table['rows'] = [];
  let width = 0;

  cells.forEach((row, rowIndex) => {
    const texts: string[] = [];
    row?.forEach((cell, column) => {
      const text = cell && utils.format_cell(cell);
      if (text) texts[column] = text;
    });
    if (texts.length > 0) filled[rowIndex] = texts;
    width = Math.max(width, texts.length);
  });

  return { columns: Array.from({ length: width }, (_, column) => filled[0]?.[column] ?? ''), rows: filled.slice(1) };
}
