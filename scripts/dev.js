import { buildProgram, buildSettings } from './lib/build.js';
import { installPackages } from './lib/install.js';
import { SAMPLE_ACCOUNT, startLocalService } from './lib/localService.js';
import { command } from './lib/run.js';

/** What the service answers beside the roots of its interfaces, which it names itself. */
const SERVICE_PAGES = '^/((api|web|d|drive|join|apps|__control)/|ws$)';

await command(async () => {
  await installPackages();
  buildSettings();
  const { origin } = await startLocalService(await buildProgram('service', 'service/index.ts'), ['--control']);
  /** @type {string[]} */
  const roots = await (await fetch(`${origin}/__control/roots`)).json();
  const proxy = Object.fromEntries([SERVICE_PAGES, ...roots].map((path) => [path, { target: origin, ws: true }]));

  // Single sign-on needs the page and the service on one origin, so the development server passes the service through.
  const { createServer } = await import('vite');
  const server = await createServer({ configFile: 'vite.config.ts', server: { proxy } });
  await server.listen();
  server.printUrls();
  console.log(`${SAMPLE_ACCOUNT} The controls stand at /examples.`);
});
