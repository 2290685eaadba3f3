// @vitest-environment node
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, it, onTestFinished } from 'vitest';
import { buildExchangeParts } from '../../../scripts/lib/exchange.js';
import { Program } from '../testing/exchange/Program';
import { playRound } from '../testing/exchange/playRound';
import { SEED } from './testing/seededRandom';

const STEPS = 2000;

/** `npm run exchange -- <steps> <seed>` plays the same for longer. */
it(`loses and doubles nothing in ${STEPS} random steps (ZUNO_SEED=${SEED})`, { timeout: 180_000 }, async () => {
  // The seed is printed before anything can fail, so that a failed run can be repeated with the
  // same steps.
  process.stdout.write(`random exchange: ZUNO_SEED=${SEED}\n`);
  const folder = mkdtempSync(join(tmpdir(), 'zuno-exchange-'));
  // Registered before the build, the removal also takes place when the build fails.
  onTestFinished(() => rmSync(folder, { recursive: true }));
  const { page, service } = await buildExchangeParts(folder);
  const written = await playRound({ page: new Program(page), service: new Program(service) }, SEED, STEPS);
  // More than 200 messages must have been written, since a round that hardly writes any would lose
  // nothing either.
  expect(written).toBeGreaterThan(STEPS / 10);
});
