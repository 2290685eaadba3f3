import { type ReactNode, StrictMode } from 'react';
import { createRoot } from 'react-dom/client';
import { lateCode } from '@/framework/late/lateCode';
import { viewOf } from '@/framework/late/lateView';
import { I18nProvider } from '@/framework/text/I18nProvider';
import { i18n } from '@/framework/text/i18n';

/** Draws the page's root view as soon as the texts of the user's language are there. */
export function renderPage(view: ReactNode): void {
  const root = document.getElementById('root');
  if (!root) throw new Error('The page document has no element "root"');
  const texts = lateCode(() => i18n.require().then(() => I18nProvider));
  const WithTexts = viewOf(texts, (Provider) => Provider, null);
  createRoot(root).render(
    <StrictMode>
      <WithTexts>{view}</WithTexts>
    </StrictMode>,
  );
}
