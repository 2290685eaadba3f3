import { readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { root } from './run.js';

const PACKAGE = join(root, 'node_modules/pdfjs-dist');
const FOLDERS = ['cmaps', 'standard_fonts', 'wasm', 'iccs', 'web/images'];

/**
 * Serves under /pdfjs/ what the PDF viewer fetches by name: character maps, fonts, decoders and a colour profile.
 * @returns {import('vite').Plugin}
 */
export function pdfFiles() {
  const paths = FOLDERS.flatMap((folder) => readdirSync(join(PACKAGE, folder)).map((name) => `${folder}/${name}`));
  return {
    name: 'pdf-files',
    generateBundle() {
      for (const path of paths) {
        this.emitFile({ type: 'asset', fileName: `pdfjs/${path}`, source: readFileSync(join(PACKAGE, path)) });
      }
    },
    configureServer(server) {
      server.middlewares.use('/pdfjs', (request, response, next) => {
        const path = request.url?.slice(1) ?? '';
        if (paths.includes(path)) response.end(readFileSync(join(PACKAGE, path)));
        else next();
      });
    },
  };
}
