import { cpSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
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
  nameService(join(folder, 'page'), serviceOrigin);
  return join(folder, 'node/shell.js');
}

/**
 * Tells a built page where its service is.
 * @param {string} pageFolder
 * @param {string} serviceOrigin
 */
function nameService(pageFolder, serviceOrigin) {
  const file = join(pageFolder, 'index.html');
  const address = `<meta name="service-address" content="${serviceOrigin}" />`;
  writeFileSync(file, readFileSync(file, 'utf8').replace('<head>', `<head>\n    ${address}`));
}
