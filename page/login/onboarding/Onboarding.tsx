import { Activity, useEffectEvent, useLayoutEffect } from 'react';
import { Zoz } from '@/framework/analytics/zoz';
import { classNames } from '@/framework/controls/classNames';
import { useI18n } from '@/framework/text/I18nProvider';
import { useViewModel } from '@/framework/viewModel/useViewModel';
import { ChapterPanel } from './ChapterPanel';
import { defaultOnboardingConfig } from './config';
import { OnboardingIntro } from './intro/OnboardingIntro';
import { OnboardingOverlay } from './OnboardingOverlay';
import { type OnboardingOptions, OnboardingVM } from './OnboardingVM';
import { resolveOnboardingSections } from './sections';
import './Onboarding.css';

export interface OnboardingProps extends Partial<OnboardingOptions> {
  /** Called once there is nothing to show any more, or nothing at all. The host then removes the view. */
  onDismiss?(): void;
}

/** The first-run tour: an animated intro, then the chapters. The main window mounts it through `LazyOnboarding`. */
export function Onboarding({
  config = defaultOnboardingConfig,
  forceVisible = false,
  skipIntro = false,
  tracker = Zoz.shared,
  onDismiss,
}: OnboardingProps) {
  const { t } = useI18n();
  const vm = useViewModel(() => new OnboardingVM({ config, forceVisible, skipIntro, tracker }));
  const sections = resolveOnboardingSections(config, t);
  const active = sections.find(({ id }) => id === vm.activeId) ?? sections[0];
  const visible = vm.phase !== 'hidden' && active !== undefined;

  const dismiss = useEffectEvent(() => onDismiss?.());
  // A layout effect, so that the start is reported before the first chapter.
  useLayoutEffect(() => (visible ? vm.appeared() : dismiss()), [vm, visible]);

  if (!visible) return null;
  const inIntro = vm.phase !== 'panel' && vm.phase !== 'completing';
  return (
    <>
      {inIntro && <IntroOverlay vm={vm} />}
      {/* Drawn in idle time behind the intro, so that the hand-over only has to show it. */}
      <Activity mode={inIntro ? 'hidden' : 'visible'}>
        <ChapterPanel vm={vm} sections={sections} active={active} links={config.links} />
      </Activity>
    </>
  );
}

function IntroOverlay({ vm }: { vm: OnboardingVM }) {
  const { t } = useI18n();
  const skipped = vm.phase === 'introSkipped';
  return (
    <OnboardingOverlay
      className={classNames(
        'vz-onboarding--intro',
        vm.phase === 'introLeaving' && 'is-leaving',
        skipped && 'is-skipped',
      )}
      data-theme="dark"
      aria-label={t('app.onboarding.dialog.introAria')}
      aria-hidden={skipped || undefined}
      initialFocus="overlay"
    >
      <OnboardingIntro onContinue={() => vm.continueFromIntro()} onSkip={() => vm.skipIntro()} />
    </OnboardingOverlay>
  );
}
