/*
 * Installs the npm packages first, because the build loads Vite from them.
 */
import { buildAll, dist } from './lib/build.js';
import { installPackages } from './lib/install.js';
import { command } from './lib/run.js';

await command(async () => {
  await installPackages();
  await buildAll();
  console.log(`Built in ${dist}`);
});
