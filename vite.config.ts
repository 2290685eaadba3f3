import react from '@vitejs/plugin-react';
import { defineConfig } from 'vite';
import { pageChunks } from './scripts/lib/pageChunks.js';
import { pdfFiles } from './scripts/lib/pdfFiles.js';

/** The page. The shell, the bridge script and the local service are built in scripts/lib/build.js. */
export default defineConfig({
  root: 'page',
  envPrefix: 'BUILD_',
  plugins: [react(), pdfFiles()],
  resolve: {
    tsconfigPaths: true,
    // This build of PDF.js brings along what the oldest of the browsers below lack.
    alias: { 'pdfjs-dist/build': 'pdfjs-dist/legacy/build', 'pdfjs-dist': 'pdfjs-dist/legacy/build/pdf.mjs' },
  },
  server: { host: '127.0.0.1' },
  build: {
    target: ['chrome126', 'firefox126', 'safari18'],
    outDir: '../dist/page',
    emptyOutDir: true,
    manifest: true,
    chunkSizeWarningLimit: 1000,
    rolldownOptions: { output: { codeSplitting: { groups: pageChunks() } } },
  },
});
