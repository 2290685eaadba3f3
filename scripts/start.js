import { join } from 'node:path';
import { buildAll, dist } from './lib/build.js';
import { FOR_RUNNING, findChromium, installPackages, installSystemPackages } from './lib/install.js';
import { SAMPLE_ACCOUNT, startLocalService } from './lib/localService.js';
import { command, Refusal, root, run, warnOfRefusal } from './lib/run.js';
import { stageDesktop } from './lib/stage.js';

/** Whether a window can open here. Missing fonts or a missing encoder are worth a line, not a refusal. */
async function prepareDesktop() {
  if (process.platform !== 'linux' || !(process.env.DISPLAY || process.env.WAYLAND_DISPLAY)) return false;
  await installSystemPackages(FOR_RUNNING).catch(warnOfRefusal);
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

  // Only one service may use the data folder, so a second start shares that of the first and raises its window.
  const options = ['--data', join(root, '.local/service'), '--share'];
  const { origin, isShared } = await startLocalService(join(dist, 'node/service.js'), options);
  console.log(`Zuno runs at ${origin}\n${SAMPLE_ACCOUNT}`);
  if (!hasDesktop) return console.log('No window can open here, but that address works in any browser.');
  await run(process.execPath, [stageDesktop(join(dist, 'desktop'), origin)]);
  // The shell may only be restarting itself, so the service stays.
  if (!isShared) console.log('The shell has ended; the local service runs until Ctrl+C.');
});
