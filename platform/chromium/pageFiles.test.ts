/*
 * Runs servePageFile against a real temporary folder that all cases share, and compares the status
 * and body for whole files, byte ranges and addresses that lead out of the folder or can't be
 * decoded.
 */
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, expect, test } from 'vitest';
import { servePageFile } from './pageFiles';

const root = mkdtempSync(join(tmpdir(), 'page-files-'));
const page = join(root, 'page');
mkdirSync(page);
writeFileSync(join(page, '铃声.mp3'), '0123456789');
// Its path begins with that of the page folder, so a prefix check without the closing separator
// would let it through.
writeFileSync(join(root, 'page-secret'), 'secret');
afterAll(() => rmSync(root, { recursive: true }));

test.for([
  ['/铃声.mp3?v=1', undefined, 200, '0123456789'],
  ['/铃声.mp3', 'bytes=2-4', 206, '234'],
  ['/铃声.mp3', 'bytes=8-', 206, '89'],
  ['/铃声.mp3', 'bytes=10-', 416, undefined],
  ['/..%2Fpage-secret', undefined, 404, undefined],
  ['/%2e%2e/page-secret', undefined, 404, undefined],
  ['/%E0%A4%A', undefined, 404, undefined],
] as const)('%s with the range %s gives %i', async ([path, range, status, text]) => {
  const served = await servePageFile({ directory: page }, `https://app.local${path}`, range);
  expect([served.status, served.body?.toString()]).toEqual([status, text]);
});
