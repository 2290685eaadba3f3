import { buildProgram, dist } from './build.js';

const FOLDER = 'page/im/testing/exchange';

/**
 * Builds the two programs that the random exchange runs again and again: a page without its views, and the local
 * service. Answers where they are.
 */
export async function buildExchangeParts(outDir = `${dist}/node`) {
  const build = (/** @type {string} */ name, /** @type {string} */ entry) =>
    buildProgram(name, `${FOLDER}/${entry}`, { outDir, format: 'cjs', external: ['lucide-react'] });
  return {
    page: await build('exchangePage', 'pagePart.ts'),
    service: await build('exchangeService', 'servicePart.ts'),
  };
}
