import { FOR_FASTER_TESTS, FOR_TESTING, installPackages, installSystemPackages, tryToInstall } from './lib/install.js';
import { command, run, warnOfRefusal } from './lib/run.js';

await command(async () => {
  // Only the journeys need the system's packages, and a filter may leave them out.
  const isFiltered = process.argv.length > 2;
  const system = installSystemPackages(FOR_TESTING);
  await Promise.all([installPackages(), isFiltered ? system.catch(warnOfRefusal) : system]);
  await Promise.all([
    tryToInstall(FOR_FASTER_TESTS),
    run('tsc', []),
    run('biome', ['check', '--error-on-warnings']),
    run('knip', []),
    run('node', ['scripts/floors.js']),
  ]);
  // The unit tests run first; the journeys follow and build what they need.
  await run('vitest', ['run', ...process.argv.slice(2)]);
});
