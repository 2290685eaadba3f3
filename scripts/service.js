/*
 * Installs the packages, builds everything and runs the built service in the foreground with this
 * command's own arguments.
 */
import { join } from 'node:path';
import { buildAll, dist } from './lib/build.js';
import { installPackages } from './lib/install.js';
import { command, run } from './lib/run.js';

await command(async () => {
  await installPackages();
  await buildAll();
  await run(process.execPath, [join(dist, 'node/service.js'), ...process.argv.slice(2)]);
});
