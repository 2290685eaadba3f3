import { startChat } from './startChat';

if (import.meta.env.DEV && location.pathname === '/examples') {
  void import('./startExamples').then(({ startExamples }) => startExamples());
} else {
  startChat();
}
