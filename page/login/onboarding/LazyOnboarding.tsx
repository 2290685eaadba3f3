import { type ComponentType, startTransition, useEffect, useEffectEvent, useState } from 'react';
import { beginDeed, type Complain } from '@/framework/controls/deed';
import { ErrorBoundary } from '@/framework/controls/ErrorBoundary';
import { holdFetchingAhead, lateCode } from '@/framework/late/lateCode';
import type { OnboardingProps } from './Onboarding';
import './LazyOnboarding.css';

const DOWNLOAD_LIMIT_MS = 8000;

type OnboardingModule = { Onboarding: ComponentType<OnboardingProps> };

interface LazyOnboardingProps extends OnboardingProps {
  onDismiss(): void;
  load?(): Promise<OnboardingModule>;
}

const onboarding = lateCode(() => import('./Onboarding').then(({ Onboarding }) => ({ Onboarding })));

/**
 * Downloads the onboarding and shows it. The main window is inert meanwhile, so a download that fails or hangs and a
 * view that throws all end in `onDismiss`.
 */
export function LazyOnboarding({ load = onboarding.load, ...props }: LazyOnboardingProps) {
  const [loaded, setLoaded] = useState<OnboardingModule>();
  useFocusReturn();
  useEffect(holdFetchingAhead, []);

  const giveUp = useEffectEvent((reason: unknown, complain: Complain) => {
    console.warn('[onboarding] not loaded:', reason);
    // A first run is not marked as seen yet, and simply comes at the next start.
    if (props.forceVisible) complain();
    props.onDismiss();
  });

  useEffect(() => {
    let mounted = true;
    const complain = beginDeed('app.onboarding.loadFailed');
    const timer = setTimeout(() => giveUp('the download took too long', complain), DOWNLOAD_LIMIT_MS);
    load()
      .finally(() => clearTimeout(timer))
      .then(
        // As a transition it is drawn in slices, between the main window's own start-up work.
        (module) => mounted && startTransition(() => setLoaded(module)),
        (error) => mounted && giveUp(error, complain),
      );
    return () => {
      mounted = false;
      clearTimeout(timer);
    };
  }, [load]);

  if (!loaded) return props.skipIntro ? null : <div className="vz-onboarding-curtain" data-theme="dark" />;
  return (
    <ErrorBoundary fallback={null} onError={props.onDismiss}>
      <loaded.Onboarding {...props} />
    </ErrorBoundary>
  );
}

/** Not left to the view: by the time it has arrived, the inert main window has lost the focus. */
function useFocusReturn(): void {
  useEffect(() => {
    const opener = document.activeElement;
    return () => {
      if (opener instanceof HTMLElement) opener.focus({ preventScroll: true });
    };
  }, []);
}
