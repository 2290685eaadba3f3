import { join } from 'node:path';
import { buildAll, buildProgram } from './lib/build.js';
import { installPackages, installSystemPackages } from './lib/install.js';
import { command, root, run } from './lib/run.js';

await command(async () => {
  await Promise.all([installPackages(), installSystemPackages(['chromium', 'xvfb', 'openbox'])]);
  await buildAll();
  const program = await buildProgram('bench', 'e2e/bench/index.ts', {
    external: ['playwright-core', 'lucide-react'],
    // Inside the project, where it finds these packages, also when all else is built elsewhere.
    outDir: join(root, 'dist/node'),
  });
  await run(process.execPath, [program, ...process.argv.slice(2)]);
});
