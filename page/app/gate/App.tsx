/*
 * Draws the whole page inside one error boundary: the gate that picks the screen, and beside it
 * the session's background work, which a change of screen therefore does not unmount. If either
 * throws while rendering, both give way to a failure page whose button loads the document anew.
 */
import { useEffect, useState } from 'react';
import { subscribeBus } from '@/framework/app/bus';
import { ZERuv } from '@/framework/app/ZERuv';
import { succeeds } from '@/framework/controls/deed';
import { EmptyState } from '@/framework/controls/EmptyState';
import { ErrorBoundary } from '@/framework/controls/ErrorBoundary';
import { VZButton } from '@/framework/controls/VZButton';
import { reachPage, replaceWithShellDocument } from '@/framework/desktop/shellDocument';
import { useLateCode } from '@/framework/late/useLateCode';
import { useI18n } from '@/framework/text/I18nProvider';
import { AppLayout } from './AppLayout';
import { showCarriedToasts } from './carriedToast';
import { sessionWork } from './lateScreens';
import { handleRealnameLanding } from './realnameLanding';
import './App.css';

export function App({ onDrawn }: { onDrawn(): void }) {
  // Runs after the first commit, so onDrawn speaks of a page that is already in the DOM. The
  // caller has to pass a stable function, since a new one would run all three steps again.
  useEffect(() => {
    onDrawn();
    showCarriedToasts();
    void handleRealnameLanding();
  }, [onDrawn]);

  return (
    <ErrorBoundary fallback={<PageFailure />}>
      <AppLayout />
      <BackgroundWork />
    </ErrorBoundary>
  );
}

/** Begins with the first session and outlasts it, so that title and unread count follow a logout. */
function BackgroundWork() {
  const [begun, setBegun] = useState(false);
  const SessionWork = useLateCode(sessionWork, begun);

  useEffect(() => {
    const beginWhenSignedIn = () => {
      if (ZERuv.shared.isLogined()) setBegun(true);
    };
    // The subscription misses whatever was announced before this mount, so the present state is
    // asked for once.
    beginWhenSignedIn();
    return subscribeBus('vz:auth-state-changed', beginWhenSignedIn);
  }, []);

  return SessionWork && <SessionWork />;
}

/** A screen has thrown, and nothing of the page can be relied on any more. */
function PageFailure() {
  const { t } = useI18n();

  async function reload() {
    // The document is replaced only after reachPage has succeeded. A failed attempt leaves this
    // page and its button standing for another try.
    if (await succeeds(reachPage(), 'base.api.error.network')) replaceWithShellDocument();
  }

  return (
    <div className="vz-page-failure">
      <EmptyState
        error
        title={t('base.errorBoundary.title', { values: { module: t('app.layout.errorBoundaryModuleName') } })}
        action={<VZButton onClick={reload}>{t('base.filePreview.retry')}</VZButton>}
      />
    </div>
  );
}
