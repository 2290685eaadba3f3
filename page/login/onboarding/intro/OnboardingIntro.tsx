/*
 * Draws the intro's three stages over one silk backdrop that stays mounted while its settings
 * change. The view model owns the stage and the transition, and this code only maps them to
 * classes, content and buttons. The next button and the continue button both call `advance`, which
 * moves on or, in the last stage, ends the intro. Skipping stays possible even during a
 * transition.
 */
import { ArrowRight, X } from 'lucide-react';
import { useEffect, useMemo, useRef, useState } from 'react';
import { classNames } from '@/framework/controls/classNames';
import { Logo } from '@/framework/controls/Logo';
import { useI18n } from '@/framework/text/I18nProvider';
import { useViewModel } from '@/framework/viewModel/useViewModel';
import { OnboardingHoverButton } from '../OnboardingHoverButton';
import { SilkBackground } from '../webgl/SilkBackground';
import { Strands } from '../webgl/Strands';
import { openingStrands, silkBackdropSettings } from './backdrops';
import { type IntroOutcomes, IntroVM, narrativeDurations } from './IntroVM';
import { NarrativeRail } from './NarrativeRail';
import { OnboardingCustomCursor } from './OnboardingCustomCursor';
import { TrueFocus } from './TrueFocus';
import './OnboardingIntro.css';

/** The words stay English in every locale, because their initials spell the name. */
const MEANINGS = [
  { word: 'Zeal', key: 'zeal' },
  { word: 'Unity', key: 'unity' },
  { word: 'Nimble', key: 'nimble' },
  { word: 'Open', key: 'open' },
] as const;

/**
 * TrueFocus splits this at the spaces and reports word positions, which Meaning uses as indexes
 * into MEANINGS. A word with a space in it would shift every index after it.
 */
const SENTENCE = MEANINGS.map(({ word }) => word).join(' ');

/** The dark scene that opens the onboarding. It keeps the callbacks of its first render. */
export function OnboardingIntro(outcomes: IntroOutcomes) {
  const { t } = useI18n();
  const vm = useViewModel(() => new IntroVM(outcomes));
  const { stage, transition, silkRevealed } = vm;
  // Covers both halves of the silk shift, 260 ms out and 560 ms in. In the second half the stage
  // is already `silk`, but neither the narrative nor a button to move on is there yet.
  const switching = transition !== 'none';

  // The button was disabled while the stage changed, and lost the focus. With it back, Enter leads through the intro.
  const nextButton = useRef<HTMLButtonElement>(null);
  useEffect(() => {
    // The opening needs no refocus, because nothing has disabled its button before. During a
    // switch there is no enabled button to take the focus.
    if (stage === 'opening' || switching) return;
    const timer = setTimeout(() => nextButton.current?.focus({ preventScroll: true }));
    return () => clearTimeout(timer);
  }, [stage, switching]);

  // Two buttons share the one ref. They are never mounted together, since the first needs a stage
  // other than `silk` and the second needs the silk revealed.
  return (
    <div
      className={classNames(
        'vz-onboarding-intro',
        `is-${stage}`,
        switching && 'is-phase-transitioning',
        transition === 'silkShift' && 'is-silk-shift-transitioning',
      )}
    >
      <SilkBackground className="vz-onboarding-intro__silk" {...silkBackdropSettings[stage]} />
      <div className="vz-onboarding-intro__glow" />

      <div className="vz-onboarding-intro__logo" role="img" aria-label="穗澜" data-cursor-interactive="true">
        <Logo size={48} />
      </div>

      <div className="vz-onboarding-intro__stage" aria-live="polite">
        {stage === 'opening' && <Opening />}
        {stage === 'meaning' && <Meaning />}
        {silkRevealed && <Narrative />}
      </div>

      {stage !== 'silk' && (
        <OnboardingHoverButton
          ref={nextButton}
          className="vz-onboarding-intro__action"
          variant="light"
          text={t(stage === 'opening' ? 'app.onboarding.intro.actions.start' : 'app.onboarding.intro.actions.enter')}
          icon={<ArrowRight size={16} />}
          disabled={switching}
          onClick={() => vm.advance()}
        />
      )}
      {silkRevealed && (
        <button
          ref={nextButton}
          type="button"
          className="vz-onboarding-intro__continue"
          aria-label={t('app.onboarding.intro.actions.enter')}
          onClick={() => vm.advance()}
        />
      )}

      <button
        type="button"
        className="vz-onboarding-intro__skip"
        aria-label={t('app.onboarding.intro.actions.skipAria')}
        data-cursor-native="true"
        onClick={() => vm.skip()}
      >
        {t('app.onboarding.intro.actions.skip')}
        <X size={16} />
      </button>
      <OnboardingCustomCursor />
    </div>
  );
}

function Opening() {
  const { t } = useI18n();
  return (
    <div className="vz-onboarding-intro__opening">
      <Strands {...openingStrands} />
      <h1>{t('app.onboarding.intro.hero.title')}</h1>
      <p>{t('app.onboarding.intro.hero.subtitle')}</p>
    </div>
  );
}

/**
 * TrueFocus drives the index, so the entry below follows the word in focus, whether it moved by
 * itself or was picked. The key on the entry mounts it anew for each word, which lets an entry
 * animation play again.
 */
function Meaning() {
  const { t } = useI18n();
  const [index, setIndex] = useState(0);
  const { word, key } = MEANINGS[index] ?? MEANINGS[0];
  return (
    <div className="vz-onboarding-intro__meaning">
      <TrueFocus
        sentence={SENTENCE}
        blurAmount={3}
        animationDuration={0.62}
        pauseBetweenAnimations={1.65}
        onActiveIndexChange={setIndex}
      />
      <div key={key} className="vz-onboarding-intro__entry">
        <strong>{t(`app.onboarding.intro.meanings.${key}.title`)}</strong>
        <p>
          {word} · {t(`app.onboarding.intro.meanings.${key}.description`)}
        </p>
      </div>
    </div>
  );
}

/**
 * Mounted only once the silk is revealed, which is also when the view model starts its timer of
 * 2150 + 2150 + 2900 = 7200 ms. The lines and the automatic end thus run side by side, and the
 * last duration is how long the third line stays before the intro continues.
 */
function Narrative() {
  const { t, locale } = useI18n();
  // New items start the narrative again, so they change with the locale only.
  const items = useMemo(
    () => [
      { title: t('app.onboarding.intro.narrative.judgment', { locale }) },
      { title: t('app.onboarding.intro.narrative.agent', { locale }) },
      { title: t('app.onboarding.intro.narrative.zuno', { locale }), emoji: '👋' },
    ],
    [t, locale],
  );
  return <NarrativeRail items={items} durations={narrativeDurations} />;
}
