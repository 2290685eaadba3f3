import { buildAll, buildProgram } from './lib/build.js';
import { installPackages, installSystemPackages } from './lib/install.js';
import { command, run } from './lib/run.js';

await command(async () => {
  await Promise.all([installPackages(), installSystemPackages(['chromium', 'xvfb', 'openbox'])]);
  await buildAll();
  const program = await buildProgram('bench', 'e2e/bench/index.ts', { external: ['playwright-core', 'lucide-react'] });
  await run(process.execPath, [program, ...process.argv.slice(2)]);
});
