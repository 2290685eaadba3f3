import type { ChildProcess } from 'node:child_process';
import { once } from 'node:events';
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { build } from 'vite';
import { afterAll, beforeAll } from 'vitest';

/** Bundles a script once for a test file, for what only a process of its own can show. Returns the bundle's path. */
export function useChildScript(entry: URL): () => string {
  let outDir = '';
  beforeAll(async () => {
    outDir = mkdtempSync(join(tmpdir(), 'zuno-test-'));
    await build({
      configFile: false,
      logLevel: 'error',
      resolve: { tsconfigPaths: true },
      build: { ssr: fileURLToPath(entry), outDir, rolldownOptions: { output: { entryFileNames: 'child.mjs' } } },
    });
  }, 60_000);
  afterAll(() => rmSync(outDir, { recursive: true, force: true }));
  return () => join(outDir, 'child.mjs');
}

/** Waits for a child and for whatever inherited its output. */
export async function outcomeOf(child: ChildProcess): Promise<{ lines: string[]; killed: boolean }> {
  let output = '';
  for (const stream of [child.stdout, child.stderr]) stream?.setEncoding('utf8').on('data', (text) => (output += text));
  const [, signal] = await once(child, 'close');
  return { lines: output.split('\n').filter(Boolean), killed: signal === 'SIGKILL' };
}
