import { cpSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { buildSettings, dist } from './build.js';
import { desktopConfig } from './desktopConfig.js';

/**
 * Lays out a copy of the built desktop program that talks to the given service. A release has its service built in;
 * the local service's address is known only once it runs.
 * @param {string} folder
 * @param {string} serviceOrigin
 * @returns {string} the shell's program file
 */
export function stageDesktop(folder, serviceOrigin) {
  rmSync(folder, { recursive: true, force: true });
  for (const part of ['page', 'node']) cpSync(join(dist, part), join(folder, part), { recursive: true });
  const config = desktopConfig({ ...buildSettings(), BUILD_API_URL: serviceOrigin });
  writeFileSync(join(folder, 'page/desktop-config.json'), JSON.stringify(config, null, 2));
  writeFileSync(
    join(folder, 'page/runtime-config.js'),
    `window.zunoRuntimeConfig = ${JSON.stringify({ serviceAddress: serviceOrigin })};\n`,
  );
  return join(folder, 'node/shell.js');
}
