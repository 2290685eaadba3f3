/*
 * Puts the program together: it awaits followProxy, creates the platform, and hands that to
 * startShell with the configuration and the paths of the page and the bridge. Development
 * overrides are read from the environment just when the build names no API address. A start that
 * fails is logged and ends the process with code 1.
 */
import { fileURLToPath } from 'node:url';
import { createPlatform } from '@platform/chromium/createPlatform';
import { pagePolicy } from '@shared/pagePolicy';
import { SHELL_ORIGIN } from '@shared/shellDocument';
import { parseHttpUrl } from './addresses';
import { readConfig } from './config';
import { followProxy } from './proxy';
import { startShell } from './startShell';

/**
 * Resolved against this module's own address, so the directory from which the program is launched
 * makes no difference.
 */
const besideProgram = (path: string) => fileURLToPath(new URL(path, import.meta.url));

const pageFolder = besideProgram('../page');
// Each of these hands the bridge and the login to somebody else, so a build for a real service obeys neither.
const { ZUNO_DEV_ORIGIN, ZUNO_DEBUG_PORT_FILE }: NodeJS.ProcessEnv = import.meta.env.BUILD_API_URL ? {} : process.env;
/**
 * Without a usable address this is undefined, and so are both values taken from it below.
 */
const devServer = parseHttpUrl(ZUNO_DEV_ORIGIN);

await followProxy(process.env);

const platform = createPlatform({
  pageOrigin: SHELL_ORIGIN,
  pageFiles: { directory: pageFolder, policyOf: pagePolicy },
  developmentOrigin: devServer?.origin,
  debugPortFile: ZUNO_DEBUG_PORT_FILE,
  version: import.meta.env.BUILD_VERSION ?? '0.0.0',
});

startShell(platform, {
  config: readConfig(pageFolder, process.env),
  pageFolder,
  bridgeScript: besideProgram('./bridge.js'),
  previewHosts: import.meta.env.BUILD_CONVOY_PREVIEW_HOSTS?.split(',') ?? [],
  devServerUrl: devServer?.href,
  atExit: (step) => process.once('exit', step),
}).catch((error) => {
  console.error('[shell] could not start:', error);
  platform.app.exit(1);
});
