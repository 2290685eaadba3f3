import { CircleAlert } from 'lucide-react';
import { type ComponentType, useEffect, useState } from 'react';
import { ZERuv } from '@/framework/app/ZERuv';
import { EmptyState } from '@/framework/controls/EmptyState';
import { ErrorBoundary } from '@/framework/controls/ErrorBoundary';
import { VZButton } from '@/framework/controls/VZButton';
import { replaceWithShellDocument } from '@/framework/desktop/shellDocument';
import { useI18n } from '@/framework/text/I18nProvider';
import { AppLayout } from './AppLayout';
import { showCarriedToasts } from './carriedToast';
import { loadSessionWork } from './lazyViews';
import { handleRealnameLanding } from './realnameLanding';
import './App.css';

export function App() {
  useEffect(() => {
    showCarriedToasts();
    void handleRealnameLanding();
  }, []);

  return (
    <ErrorBoundary fallback={<PageFailure />}>
      <AppLayout />
      <BackgroundWork />
    </ErrorBoundary>
  );
}

/**
 * Begins with the first session and outlasts it, so that title and unread count follow a logout. It doesn't suspend:
 * React holds back what follows a fallback for 300 ms, and the list of chats would wait with it.
 */
function BackgroundWork() {
  const [work, setWork] = useState<{ default: ComponentType }>();

  useEffect(() => {
    const loadWhenSignedIn = () => {
      if (!ZERuv.shared.isLogined()) return;
      loadSessionWork().then(setWork, (error) =>
        console.error('[app] the work of the session could not be loaded', error),
      );
    };
    loadWhenSignedIn();
    ZERuv.mittBus.on('vz:auth-state-changed', loadWhenSignedIn);
    return () => ZERuv.mittBus.off('vz:auth-state-changed', loadWhenSignedIn);
  }, []);

  return work && <work.default />;
}

/** Mostly a screen whose download failed. After a new release its file is gone, so only a new page can help. */
function PageFailure() {
  const { t } = useI18n();
  return (
    <div className="vz-page-failure">
      <EmptyState
        error
        icon={<CircleAlert />}
        title={t('base.errorBoundary.title', { values: { module: t('app.layout.errorBoundaryModuleName') } })}
        action={<VZButton onClick={replaceWithShellDocument}>{t('base.filePreview.retry')}</VZButton>}
      />
    </div>
  );
}
