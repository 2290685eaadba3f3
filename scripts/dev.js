import { buildProgram, buildSettings } from './lib/build.js';
import { installPackages } from './lib/install.js';
import { SAMPLE_ACCOUNT, startLocalService } from './lib/localService.js';
import { command } from './lib/run.js';

const SERVICE_PATHS = '^/((v1|api/v1|file|join|apps|__control)/|ws$|runtime-config\\.js)';

await command(async () => {
  await installPackages();
  buildSettings();
  const target = await startLocalService(await buildProgram('service', 'service/index.ts'), ['--control']);

  // Single sign-on needs the page and the service on one origin, so the development server passes the service through.
  const { createServer } = await import('vite');
  const server = await createServer({
    configFile: 'vite.config.ts',
    server: { proxy: { [SERVICE_PATHS]: { target, ws: true } } },
  });
  await server.listen();
  server.printUrls();
  console.log(`${SAMPLE_ACCOUNT} The controls stand at /examples.`);
});
