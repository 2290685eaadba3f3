import { FOR_TESTING, installPackages, installSystemPackages } from './lib/install.js';
import { command, run } from './lib/run.js';

await command(async () => {
  await Promise.all([installPackages(), installSystemPackages(FOR_TESTING)]);
  await Promise.all([run('tsc', []), run('biome', ['check', '--error-on-warnings']), run('knip', [])]);
  // The unit tests run first; the journeys follow and build what they need.
  await run('vitest', ['run', ...process.argv.slice(2)]);
});
