import { readdirSync, readFileSync } from 'node:fs';
import { join, posix } from 'node:path';
import { root } from './run.js';

/**
 * The top folders of `page/`, from the ground up. A folder imports only those before it. "@shared" is the folder that
 * the page shares with the shell.
 */
export const FLOORS = [
  'workers',
  'imClient',
  '@shared',
  'framework',
  'im',
  'voice',
  'messages',
  'conversation',
  'preview',
  'search',
  'contacts',
  'bots',
  'chat',
  'base',
  'settings',
  'spaces',
  'login',
  'summary',
  'mail',
  'market',
  'app',
];

/** Static imports and re-exports, late ones, types, completed interfaces, workers and style sheets. */
const SPECIFIER = /(?:\bfrom |\bimport ?\(?\s*|\bdeclare module |\bnew URL\(|@import )['"]([^'"\n]+)['"]/g;

/**
 * The page's own code by its path below `page/`. Tests and their aids may reach anywhere.
 * @returns {Record<string, string>}
 */
export function readPageFiles() {
  const page = join(root, 'page');
  const paths = readdirSync(page, { recursive: true, encoding: 'utf8' })
    .map((path) => path.replaceAll('\\', '/'))
    .filter((path) => /\/.*\.(tsx?|js|css)$/.test(path) && !/^public\/|\/testing\/|\.test\./.test(path));
  return Object.fromEntries(paths.map((path) => [path, readFileSync(join(page, path), 'utf8')]));
}

/**
 * @param {Record<string, string>} files
 * @returns {string[]} a line for each fault
 */
export function findUpwardImports(files) {
  return Object.entries(files).flatMap(([path, text]) => {
    const own = topFolderOf(path);
    if (!FLOORS.includes(own)) return [`page/${path}: "${own}" has no place among the floors`];
    return [...text.matchAll(SPECIFIER)]
      .map(([, specifier = '']) => ({ specifier, floor: floorOf(specifier, path) }))
      .filter(({ floor }) => FLOORS.indexOf(floor) > FLOORS.indexOf(own))
      .map(({ specifier, floor }) => `page/${path}: ${specifier} lies in "${floor}", above "${own}"`);
  });
}

/**
 * @param {string} specifier
 * @param {string} importer
 */
function floorOf(specifier, importer) {
  if (specifier.startsWith('@/')) return topFolderOf(specifier.slice(2));
  if (specifier.startsWith('.')) return topFolderOf(posix.join(posix.dirname(importer), specifier));
  return specifier.startsWith('@shared/') ? '@shared' : '';
}

/** @param {string} path */
const topFolderOf = (path) => path.split('/')[0] ?? '';
