import { startChat } from './startChat';

if (import.meta.env.DEV && location.pathname === '/examples') {
  void import('./startExamples').then(({ startExamples }) => startExamples());
} else if (document.getElementById('root')) {
  // In a browser that is too old, the document has put a notice in its place.
  startChat();
}
