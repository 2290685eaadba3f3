import { existsSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { buildAll, dist } from './lib/build.js';
import { FOR_RUNNING, findChromium, installPackages, installSystemPackages } from './lib/install.js';
import { SAMPLE_ACCOUNT, startLocalService } from './lib/localService.js';
import { command, Refusal, root, run } from './lib/run.js';
import { stageDesktop } from './lib/stage.js';

const ORIGIN_FILE = join(root, '.local/origin');

/** Whether a window can open here. Missing fonts or a missing encoder are worth a line, not a refusal. */
async function prepareDesktop() {
  if (process.platform !== 'linux' || !(process.env.DISPLAY || process.env.WAYLAND_DISPLAY)) return false;
  await installSystemPackages(FOR_RUNNING).catch((error) => {
    if (!(error instanceof Refusal)) throw error;
    console.warn(error.message);
  });
  return Boolean(findChromium());
}

/** Only one service may use the data folder, so a second start shares that of the first and raises its window. */
async function findRunningService() {
  if (!existsSync(ORIGIN_FILE)) return undefined;
  const origin = readFileSync(ORIGIN_FILE, 'utf8');
  const reply = await fetch(`${origin}/v1/health`, { signal: AbortSignal.timeout(1000) }).catch(() => undefined);
  return reply?.ok ? origin : undefined;
}

await command(async () => {
  await installPackages();
  const hasDesktop = await prepareDesktop();
  await buildAll();

  if (process.env.BUILD_API_URL) {
    if (!hasDesktop) throw new Refusal(`No window can open here. The page is built in ${join(dist, 'page')}.`);
    return run(process.execPath, [join(dist, 'node/shell.js')]);
  }

  const running = await findRunningService();
  const origin =
    running ?? (await startLocalService(join(dist, 'node/service.js'), ['--data', join(root, '.local/service')]));
  writeFileSync(ORIGIN_FILE, origin);
  console.log(`Zuno runs at ${origin}\n${SAMPLE_ACCOUNT}`);
  if (!hasDesktop) return;
  await run(process.execPath, [stageDesktop(join(dist, 'desktop'), origin)]);
  // The shell may only be restarting itself, so the service stays.
  if (!running) console.log('The shell has ended; the local service runs until Ctrl+C.');
});
