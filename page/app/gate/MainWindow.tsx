/*
 * Draws the main page within an error boundary of its own and keeps the overlay host in
 * ZERuv.shared.baseContext for code outside the tree.
 */
import { VZBase } from '@/base/VZBase';
import { ZERuv } from '@/framework/app/ZERuv';
import { ErrorBoundary } from '@/framework/controls/ErrorBoundary';
import type { OverlayHost } from '@/framework/registry/slots';
import { useI18n } from '@/framework/text/I18nProvider';
import { MainPage } from '../main/MainPage';
import { registerMenus } from '../menus/registerMenus';

function keepBaseContext(host: OverlayHost): void {
  ZERuv.shared.baseContext = host;
}

export function MainWindow() {
  const { t } = useI18n();
  // Runs before the children render, and again with every render, so it must bear repetition.
  registerMenus();
  return (
    <ErrorBoundary moduleName={t('app.layout.errorBoundaryModuleName')}>
      <VZBase onContext={keepBaseContext}>
        <MainPage />
      </VZBase>
    </ErrorBoundary>
  );
}
