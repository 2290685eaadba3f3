import { join } from 'node:path';
import { buildAll, dist } from './lib/build.js';
import { FOR_RUNNING, findChromium, installPackages, installSystemPackages } from './lib/install.js';
import { SAMPLE_ACCOUNT, startLocalService } from './lib/localService.js';
import { command, Refusal, root, run } from './lib/run.js';
import { stageDesktop } from './lib/stage.js';

/** Whether a window can open here. Missing fonts or a missing encoder are worth a line, not a refusal. */
async function prepareDesktop() {
  if (process.platform !== 'linux' || !(process.env.DISPLAY || process.env.WAYLAND_DISPLAY)) return false;
  await installSystemPackages(FOR_RUNNING).catch((error) => {
    if (!(error instanceof Refusal)) throw error;
    console.warn(error.message);
  });
  return Boolean(findChromium());
}

await command(async () => {
  await installPackages();
  const hasDesktop = await prepareDesktop();
  await buildAll();

  if (process.env.BUILD_API_URL) {
    if (!hasDesktop) throw new Refusal(`No window can open here. The page is built in ${join(dist, 'page')}.`);
    return run(process.execPath, [join(dist, 'node/shell.js')]);
  }

  const origin = await startLocalService(join(dist, 'node/service.js'), ['--data', join(root, '.local/service')]);
  console.log(`Zuno runs at ${origin}\n${SAMPLE_ACCOUNT}`);
  if (!hasDesktop) return;
  await run(process.execPath, [stageDesktop(join(dist, 'desktop'), origin)]);
  // The shell may only be restarting itself, so the service stays.
  console.log('The shell has ended; the local service runs until Ctrl+C.');
});
