import { existsSync } from 'node:fs';
import { join } from 'node:path';
import { buildAll, dist } from './lib/build.js';
import { FOR_RUNNING, findChromium, installPackages, installSystemPackages } from './lib/install.js';
import { SAMPLE_ACCOUNT, startLocalService } from './lib/localService.js';
import { command, Refusal, root, run, warnOfRefusal } from './lib/run.js';
import { stageDesktop } from './lib/stage.js';

/** The window's page has an https origin, so its browser lets it reach plain http on this computer only. */
const WITHIN_REACH = /^(https:|http:\/\/(localhost|127\.0\.0\.1|\[::1\])([:/]|$))/i;

/** Where systems list the authorities that they trust. Node.js doesn't look there, and would know none of a company's. */
const AUTHORITIES = ['/etc/ssl/certs/ca-certificates.crt', '/etc/pki/tls/certs/ca-bundle.crt'];

/** Whether a window can open here. Missing fonts or a missing encoder are worth a line, not a refusal. */
async function prepareDesktop() {
  if (process.platform !== 'linux' || !(process.env.DISPLAY || process.env.WAYLAND_DISPLAY)) return false;
  await installSystemPackages(FOR_RUNNING).catch(warnOfRefusal);
  return Boolean(findChromium());
}

await command(async () => {
  await installPackages();
  const hasDesktop = await prepareDesktop();
  const { BUILD_API_URL } = process.env;
  if (hasDesktop && BUILD_API_URL && !WITHIN_REACH.test(BUILD_API_URL)) {
    throw new Refusal('BUILD_API_URL must begin with https:// (the window reaches plain http on this computer only).');
  }
  await buildAll();

  if (BUILD_API_URL) {
    if (!hasDesktop) throw new Refusal(`No window can open here. The page is built in ${join(dist, 'page')}.`);
    const { NODE_EXTRA_CA_CERTS = AUTHORITIES.find((file) => existsSync(file)) } = process.env;
    return run(process.execPath, [join(dist, 'node/shell.js')], { env: { NODE_EXTRA_CA_CERTS } });
  }

  // Only one service may use the data folder, so a second start shares that of the first and raises its window.
  const options = ['--data', join(root, '.local/service'), '--share'];
  const { origin, isShared } = await startLocalService(join(dist, 'node/service.js'), options);
  console.log(`Zuno runs at ${origin}\n${SAMPLE_ACCOUNT}`);
  if (!hasDesktop) return console.log('No window can open here, but that address works in any browser.');
  await run(process.execPath, [stageDesktop(join(dist, 'desktop'), origin)]);
  // The shell may only be restarting itself, so the service stays.
  if (!isShared) console.log('The shell has ended; the local service runs until Ctrl+C.');
});
