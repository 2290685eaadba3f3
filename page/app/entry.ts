/*
 * Installs the page-wide helpers for focus, writing and growing fields first, then chooses by
 * address which one application to start. The examples run in development only, the HTML preview
 * fetches its code on demand, and any other address gets the chat, provided that the document
 * still has its root element.
 */
import { growFields } from '@/framework/controls/growFields';
import { holdContinuedClicks } from '@/framework/focus/continuedClicks';
import { keepWriting } from '@/framework/focus/keepWriting';
import { focusPressedArea } from '@/framework/focus/pressedArea';
import { undoInPlace } from '@/framework/focus/undoInPlace';
import { lateCode } from '@/framework/late/lateCode';
import { HTML_PREVIEW_PAGE_PATH } from '@/preview/html/standalone/pagePath';
import { startChat } from './startChat';

holdContinuedClicks();
keepWriting();
focusPressedArea();
undoInPlace();
growFields();

const htmlPreview = lateCode(() => import('./startHtmlPreview'));

if (import.meta.env.DEV && location.pathname === '/examples') {
  void import('./startExamples').then(({ startExamples }) => startExamples());
} else if (document.getElementById('root')) {
  // In a browser that is too old, the document has put a notice in its place.
  if (location.pathname === HTML_PREVIEW_PAGE_PATH) void htmlPreview.whenLoaded().then((m) => m.startHtmlPreview());
  else startChat();
}
