import { fileURLToPath } from 'node:url';
import { createPlatform } from '@platform/chromium/createPlatform';
import { SHELL_ORIGIN } from '@shared/shellDocument';
import { parseHttpUrl } from './addresses';
import { readConfig } from './config';
import { startShell } from './startShell';

const besideProgram = (path: string) => fileURLToPath(new URL(path, import.meta.url));

const pageFolder = besideProgram('../page');
const devServerUrl = parseHttpUrl(process.env.ZUNO_DEV_ORIGIN)?.href;

const platform = createPlatform({
  pageOrigin: SHELL_ORIGIN,
  pageDirectory: pageFolder,
  packaged: !devServerUrl,
  version: import.meta.env.BUILD_VERSION ?? '0.0.0',
});

startShell(platform, {
  config: readConfig(pageFolder, process.env),
  pageFolder,
  bridgeScript: besideProgram('./bridge.js'),
  previewHosts: import.meta.env.BUILD_CONVOY_PREVIEW_HOSTS?.split(',') ?? [],
  devServerUrl,
  atExit: (step) => process.once('exit', step),
}).catch((error) => {
  console.error('[shell] could not start:', error);
  platform.app.exit(1);
});
