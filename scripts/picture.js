/*
 * Installs what is needed, builds the project and then e2e/picture.ts, and runs that program with
 * docs/main-window.png as its argument.
 */
import { buildAll, buildProgram } from './lib/build.js';
import { FOR_RUNNING, installPackages, installSystemPackages } from './lib/install.js';
import { command, run } from './lib/run.js';

await command(async () => {
  await Promise.all([installPackages(), installSystemPackages(FOR_RUNNING)]);
  await buildAll();
  await run(process.execPath, [
    await buildProgram('picture', 'e2e/picture.ts', { external: ['playwright-core', 'lucide-react'] }),
    'docs/main-window.png',
  ]);
});
