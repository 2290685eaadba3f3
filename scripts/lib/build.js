import { readdirSync, readFileSync, statSync, writeFileSync } from 'node:fs';
import { join, resolve } from 'node:path';
import { desktopConfig } from './desktopConfig.js';
import { root } from './run.js';
import { unlessUpToDate } from './stamp.js';

export const dist = resolve(root, process.env.ZUNO_DIST ?? 'dist');

const SOURCE_FOLDERS = ['bridge', 'main', 'page', 'platform', 'scripts', 'service', 'shared'];
const SOURCE_FILES = ['package-lock.json', 'tsconfig.json', 'vite.config.ts'];

/** The build settings: every BUILD_ variable of the environment. Vite hands them to the code as `import.meta.env`. */
export function buildSettings() {
  process.env.BUILD_VERSION ??= JSON.parse(readFileSync(join(root, 'package.json'), 'utf8')).version;
  return Object.fromEntries(Object.entries(process.env).filter(([name]) => name.startsWith('BUILD_')));
}

function sourceTimes() {
  const inFolders = SOURCE_FOLDERS.flatMap((folder) =>
    readdirSync(join(root, folder), { recursive: true, encoding: 'utf8' }).map((name) => join(folder, name)),
  );
  return [...SOURCE_FILES, ...inFolders]
    .filter((path) => !/\.test\.tsx?$/.test(path))
    .map((path) => [path, statSync(join(root, path), { throwIfNoEntry: false })?.mtimeMs]);
}

/** @param {import('vite').InlineConfig} config */
async function viteBuild(config) {
  // The test runner sets NODE_ENV to "test", which would put React's development build into the page.
  const { NODE_ENV } = process.env;
  process.env.NODE_ENV = 'production';
  try {
    const { build } = await import('vite');
    await build({ logLevel: 'warn', envPrefix: 'BUILD_', resolve: { tsconfigPaths: true }, ...config });
  } finally {
    if (NODE_ENV === undefined) delete process.env.NODE_ENV;
    else process.env.NODE_ENV = NODE_ENV;
  }
}

/** @param {import('vite').Plugin[]} [plugins] for a journey that needs a page of its own */
export async function buildPage(outDir = join(dist, 'page'), plugins = []) {
  await viteBuild({ configFile: join(root, 'vite.config.ts'), root: join(root, 'page'), plugins, build: { outDir } });
  writeFileSync(join(outDir, 'desktop-config.json'), JSON.stringify(desktopConfig(buildSettings()), null, 2));
}

/**
 * One program for Node as one file (by default in dist/node), with its libraries inside.
 * @param {string} name
 * @param {string} entry
 * @param {{ external?: string[], outDir?: string, format?: 'es' | 'cjs' }} [options] `external` names packages that must stay where they are installed
 */
export async function buildProgram(name, entry, { external = [], outDir = join(dist, 'node'), format = 'es' } = {}) {
  await viteBuild({
    configFile: false,
    root,
    publicDir: false,
    ssr: { noExternal: true, external },
    build: {
      ssr: true,
      target: 'node20',
      outDir,
      emptyOutDir: false,
      rolldownOptions: {
        input: { [name]: join(root, entry) },
        output: { codeSplitting: false, format, entryFileNames: '[name].js' },
      },
    },
  });
  writeFileSync(join(outDir, 'package.json'), '{ "type": "module" }\n');
  return join(outDir, `${name}.js`);
}

/** The platform runs the bridge script as a plain script in every new document, so it can't import anything. */
function buildBridge() {
  return viteBuild({
    configFile: false,
    root,
    publicDir: false,
    build: {
      target: 'chrome126',
      outDir: join(dist, 'node'),
      emptyOutDir: false,
      minify: false,
      lib: { entry: join(root, 'bridge/index.ts'), name: 'bridge', formats: ['iife'], fileName: () => 'bridge.js' },
    },
  });
}

/** Builds the page, the shell, the bridge script and the local service, unless they are up to date. */
export function buildAll() {
  return unlessUpToDate(join(dist, '.built'), [buildSettings(), sourceTimes()], async () => {
    await buildPage();
    await buildProgram('shell', 'main/index.ts');
    await buildProgram('service', 'service/index.ts');
    await buildBridge();
  });
}
