import { type DocumentKind, openDocument } from '../domain/documents';
import type { Api } from '../http/api';

const block = (type: string, text: string) => ({ type, content: [{ type: 'text', text }] });

/** Each kind of document is read at an address of its own, in a form of its own. */
const VIEWS: { path: string; kind: DocumentKind; body(lines: string[]): unknown }[] = [
  {
    path: 'content',
    kind: 'doc',
    body: (lines) => ({ doc: { content: lines.map((line, index) => block(index ? 'paragraph' : 'heading', line)) } }),
  },
  { path: 'scene', kind: 'board', body: (lines) => ({ elements: lines.map((text) => ({ type: 'text', text })) }) },
  { path: 'sheet', kind: 'sheet', body: (lines) => ({ sheetCells: Object.fromEntries(lines.flatMap(cellsOfRow)) }) },
  { path: 'html-preview', kind: 'html', body: ([heading, ...paragraphs]) => ({ preview: { heading, paragraphs } }) },
];

function cellsOfRow(line: string, row: number) {
  return line.split('\t').map((v, column) => [`Sheet1!${row}:${column}`, { v }]);
}

export function documentRoutes(api: Api): void {
  for (const { path, kind, body } of VIEWS) {
    api.get(`docs/:id/${path}`, ({ service, uid, param, http }) => {
      const document = openDocument(service, uid, param('id'));
      // Documents have an error body of their own, in which `error` is a text.
      if (document.kind !== kind) return http.json({ error: 'unsupported_doc_type' }, 409);
      return body(document.text.split('\n'));
    });
  }

  api.site.get('d/:id', ({ http }) => http.text('The document editor is not part of this service.', 404));
}
