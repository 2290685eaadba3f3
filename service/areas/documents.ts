/*
 * Serves documents in two ways: as JSON, at one address for each entry of `VIEWS`, and as plain
 * HTML pages. A JSON call knows its uid and remembers it as the reader; a page has no such uid and
 * takes it from `readerOf`. Both ways hand the uid to the domain, which refuses before any text is
 * formed.
 */
import { type DocumentKind, openDocument } from '../domain/documents';
import { openDriveEntry } from '../domain/drive';
import { Refusal } from '../domain/Refusal';
import type { Api, OpenCall } from '../http/api';
import { plainPage } from '../http/plainPage';
import { readerOf, rememberReader } from '../http/readerCookie';

const block = (type: string, text: string) => ({ type, content: [{ type: 'text', text }] });

/** Each kind of document is read at an address of its own, in a form of its own. */
const VIEWS: { path: string; kind: DocumentKind; body(lines: string[]): unknown }[] = [
  {
    path: 'content',
    kind: 'doc',
    // Index 0 is falsy, so the first line becomes the heading and each later one a paragraph.
    body: (lines) => ({ doc: { content: lines.map((line, index) => block(index ? 'paragraph' : 'heading', line)) } }),
  },
  { path: 'scene', kind: 'board', body: (lines) => ({ elements: lines.map((text) => ({ type: 'text', text })) }) },
  { path: 'sheet', kind: 'sheet', body: (lines) => ({ sheetCells: Object.fromEntries(lines.flatMap(cellsOfRow)) }) },
  { path: 'html-preview', kind: 'html', body: ([heading, ...paragraphs]) => ({ preview: { heading, paragraphs } }) },
];

/**
 * `flatMap` passes the line's index as `row`, so rows and columns both count from 0. As the second
 * line, "Hall\t840" gives `Sheet1!1:0` and `Sheet1!1:1`, both with text values.
 */
function cellsOfRow(line: string, row: number) {
  return line.split('\t').map((v, column) => [`Sheet1!${row}:${column}`, { v }]);
}

/** Stands in for an editor: the title and the text, for those who may read them. */
function readingPage(call: OpenCall, open: (uid: string) => { title: string; text: string }) {
  try {
    const { title, text } = open(readerOf(call));
    return call.http.html(plainPage(title, text));
  } catch (error) {
    // Only a refusal becomes a page; any other error goes on to the caller.
    if (!(error instanceof Refusal)) throw error;
    const advice = 'It is gone, it isn’t shared with you, or it wasn’t opened from the client in this browser.';
    // Every status but 403 is shown as 404, so a deleted document, which is 410 for the JSON
    // routes, is 404 here.
    return call.http.html(plainPage('This can’t be shown', advice), error.status === 403 ? 403 : 404);
  }
}

export function documentRoutes(api: Api): void {
  for (const { path, kind, body } of VIEWS) {
    api.get(`docs/:id/${path}`, (call) => {
      const { service, uid, param, http } = call;
      rememberReader(call);
      const document = openDocument(service, uid, param('id'));
      // Documents have an error body of their own, in which `error` is a text.
      if (document.kind !== kind) return http.json({ error: 'unsupported_doc_type' }, 409);
      // Splitting an empty text still gives one empty line, so `lines` has at least one entry.
      return body(document.text.split('\n'));
    });
  }

  api.site.get('d/:id', (call) => readingPage(call, (uid) => openDocument(call.service, uid, call.param('id'))));
  api.site.get('drive/f/:id', (call) =>
    readingPage(call, (uid) => {
      const { name, text = '' } = openDriveEntry(call.service, uid, call.param('id'));
      return { title: name, text };
    }),
  );
}
