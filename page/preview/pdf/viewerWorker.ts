// The viewer's own worker. When a file is closed while it loads, that fails with nobody left to hear of it.
import 'pdfjs-dist/build/pdf.worker.min.mjs';

self.addEventListener('unhandledrejection', (event) => event.preventDefault());
