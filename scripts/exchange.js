/*
 * Builds the exchange runner and the page and service programs it works with, then starts the
 * runner in a Node process of its own, passing both paths before the caller's arguments.
 */
import { buildProgram } from './lib/build.js';
import { buildExchangeParts } from './lib/exchange.js';
import { installPackages } from './lib/install.js';
import { command, run } from './lib/run.js';

await command(async () => {
  await installPackages();
  const { page, service } = await buildExchangeParts();
  const program = await buildProgram('exchange', 'page/im/testing/exchange/index.ts');
  // Most of what a round makes is short-lived.
  const flags = ['--enable-source-maps', '--max-semi-space-size=64'];
  await run(process.execPath, [...flags, program, page, service, ...process.argv.slice(2)]);
});
