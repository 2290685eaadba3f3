/*
 * Runs the benchmark script as its own process, with one unknown name and one real one, and checks
 * both of its output streams.
 */
import { spawn } from 'node:child_process';
import { text } from 'node:stream/consumers';
import { expect, test } from 'vitest';
import { root } from '../../scripts/lib/run.js';

test('`npm run bench` prints what it has measured, and then names what is broken', async () => {
  const command = spawn(process.execPath, ['scripts/bench.js', 'unknown', 'searchRoutes'], { cwd: root });
  // Both streams are read at once, as a full pipe that nobody empties would block the process.
  const [figures, complaints] = await Promise.all([text(command.stdout), text(command.stderr)]);
  expect(figures).toMatch(/^searchRoutes .*\n.* \d\S* ms /m);
  expect(complaints).toMatch(/^Broken, without figures: unknown$/m);
});
