// The smallest workbook, text document and PDF that their readers accept. Texts go in unescaped.
import type { Attachment } from './attachments';
import { encodeZip } from './zip';

const SCHEMAS = 'http://schemas.openxmlformats.org';
const RELATIONSHIPS = `${SCHEMAS}/officeDocument/2006/relationships`;
const OFFICE_TYPE = 'application/vnd.openxmlformats-officedocument';

function relationships(kind: string, targets: string[]): string {
  const links = targets.map(
    (target, index) => `<Relationship Id="r${index}" Type="${RELATIONSHIPS}/${kind}" Target="${target}"/>`,
  );
  return `<Relationships xmlns="${SCHEMAS}/package/2006/relationships">${links.join('')}</Relationships>`;
}

/** The first part is the main one. */
function officePackage(parts: [path: string, type: string, xml: string][], more: Record<string, string> = {}): Buffer {
  const links = '<Default Extension="rels" ContentType="application/vnd.openxmlformats-package.relationships+xml"/>';
  const types = parts.map(([path, type]) => `<Override PartName="/${path}" ContentType="${OFFICE_TYPE}.${type}+xml"/>`);
  return encodeZip({
    '[Content_Types].xml': `<Types xmlns="${SCHEMAS}/package/2006/content-types">${links}${types.join('')}</Types>`,
    '_rels/.rels': relationships('officeDocument', [parts[0]?.[0] ?? '']),
    ...Object.fromEntries(parts.map(([path, , xml]) => [path, xml])),
    ...more,
  });
}

export function workbook(name: string, sheets: Record<string, (string | number)[][]>): Attachment {
  const namespace = `xmlns="${SCHEMAS}/spreadsheetml/2006/main"`;
  const cell = (value: string | number) =>
    typeof value === 'number' ? `<c><v>${value}</v></c>` : `<c t="inlineStr"><is><t>${value}</t></is></c>`;
  const pathOf = (index: number) => `worksheets/sheet${index + 1}.xml`;
  const names = Object.keys(sheets);
  const list = names.map((title, index) => `<sheet name="${title}" sheetId="${index + 1}" r:id="r${index}"/>`).join('');
  const bytes = officePackage(
    [
      [
        'xl/workbook.xml',
        'spreadsheetml.sheet.main',
        `<workbook ${namespace} xmlns:r="${RELATIONSHIPS}"><sheets>${list}</sheets></workbook>`,
      ],
      ...Object.values(sheets).map((rows, index): [string, string, string] => {
        const data = rows.map((row, place) => `<row r="${place + 1}">${row.map(cell).join('')}</row>`).join('');
        const xml = `<worksheet ${namespace}><sheetData>${data}</sheetData></worksheet>`;
        return [`xl/${pathOf(index)}`, 'spreadsheetml.worksheet', xml];
      }),
    ],
    {
      'xl/_rels/workbook.xml.rels': relationships(
        'worksheet',
        names.map((_, index) => pathOf(index)),
      ),
    },
  );
  return { name, contentType: `${OFFICE_TYPE}.spreadsheetml.sheet`, bytes: () => bytes };
}

export function wordDocument(name: string, text: string): Attachment {
  const xml = `<document xmlns="${SCHEMAS}/wordprocessingml/2006/main"><body><p><r><t>${text}</t></r></p></body></document>`;
  const bytes = officePackage([['word/document.xml', 'wordprocessingml.document.main', xml]]);
  return { name, contentType: `${OFFICE_TYPE}.wordprocessingml.document`, bytes: () => bytes };
}

/** In ASCII. A page with a `chapter` begins it, and has an entry in the outline. */
export function pdf(name: string, pages: { chapter?: string; lines: string[] }[]): Attachment {
  // Four objects of the document, two for each page, then the outline's entries.
  const pageRef = (index: number) => `${5 + 2 * index} 0 R`;
  const entryRef = (index: number) => `${5 + 2 * pages.length + index} 0 R`;
  const chapters = pages.flatMap(({ chapter }, index) => (chapter ? [{ chapter, page: pageRef(index) }] : []));

  const objects = [
    '<< /Type /Catalog /Pages 2 0 R /Outlines 3 0 R >>',
    `<< /Type /Pages /Count ${pages.length} /Kids [${pages.map((_, index) => pageRef(index)).join(' ')}] >>`,
    `<< /Type /Outlines /Count ${chapters.length} /First ${entryRef(0)} /Last ${entryRef(chapters.length - 1)} >>`,
    '<< /Type /Font /Subtype /Type1 /BaseFont /Helvetica >>',
    ...pages.flatMap(({ chapter = '', lines }, index) => {
      const text = `BT /F 32 Tf 64 750 Td (${chapter}) Tj /F 18 Tf 32 TL T* ${lines.map((line) => `(${line}) '`).join(' ')} ET`;
      const frame = '/Type /Page /Parent 2 0 R /MediaBox [0 0 595 842] /Resources << /Font << /F 4 0 R >> >>';
      return [
        `<< ${frame} /Contents ${6 + 2 * index} 0 R >>`,
        `<< /Length ${text.length} >>\nstream\n${text}\nendstream`,
      ];
    }),
    ...chapters.map(({ chapter, page }, index) => {
      const previous = index > 0 ? `/Prev ${entryRef(index - 1)}` : '';
      const next = index < chapters.length - 1 ? `/Next ${entryRef(index + 1)}` : '';
      return `<< /Title (${chapter}) /Parent 3 0 R /Dest [${page} /Fit] ${previous} ${next} >>`;
    }),
  ];

  let file = '%PDF-1.4\n';
  let table = `xref\n0 ${objects.length + 1}\n0000000000 65535 f \n`;
  for (const [index, object] of objects.entries()) {
    table += `${String(file.length).padStart(10, '0')} 00000 n \n`;
    file += `${index + 1} 0 obj\n${object}\nendobj\n`;
  }
  file += `${table}trailer\n<< /Size ${objects.length + 1} /Root 1 0 R >>\nstartxref\n${file.length}\n%%EOF\n`;
  return { name, contentType: 'application/pdf', bytes: () => Buffer.from(file) };
}
