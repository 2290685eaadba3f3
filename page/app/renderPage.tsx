import { type ReactNode, StrictMode } from 'react';
import { createRoot } from 'react-dom/client';
import { I18nProvider } from '@/framework/text/I18nProvider';
import { i18n } from '@/framework/text/i18n';

/** Draws the page's root view as soon as the texts of the user's language are there. */
export async function renderPage(view: ReactNode): Promise<void> {
  const root = document.getElementById('root');
  if (!root) throw new Error('The page document has no element "root"');
  await i18n.loaded();
  createRoot(root).render(
    <StrictMode>
      <I18nProvider>{view}</I18nProvider>
    </StrictMode>,
  );
}
