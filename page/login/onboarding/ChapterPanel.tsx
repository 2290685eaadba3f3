/*
 * Shows the chapter part of the onboarding as a dialog: the chapter list beside the active
 * chapter's title, picture, text and optional action. The phase, the selection and the origin of
 * the celebration live in the view model, so clicks go there and come back as a new render.
 * Closing takes one of two ways, depending on whether the active chapter is the last.
 */
import { Check, ExternalLink, Sparkles, X } from 'lucide-react';
import { type MouseEvent, useEffect, useRef } from 'react';
import { classNames } from '@/framework/controls/classNames';
import { IconButton } from '@/framework/controls/IconButton';
import { useI18n } from '@/framework/text/I18nProvider';
import { Celebration, getCompletionOrigin } from './Celebration';
import { ChapterList } from './ChapterList';
import type { OnboardingConfig } from './config';
import { OnboardingHoverButton, OnboardingHoverLink } from './OnboardingHoverButton';
import { OnboardingOverlay } from './OnboardingOverlay';
import type { OnboardingVM } from './OnboardingVM';
import { ImageVisual } from './pictures/ImageVisual';
import { getDescriptionParts, type ResolvedSection } from './sections';
import './ChapterPanel.css';

/**
 * Ties the dialog's aria-labelledby to the heading, so the dialog is announced by the title of the
 * active chapter.
 */
const TITLE_ID = 'vz-onboarding-title';

interface ChapterPanelProps {
  vm: OnboardingVM;
  sections: readonly ResolvedSection[];
  /**
   * Must be an element of sections itself, because close compares the two by identity.
   */
  active: ResolvedSection;
  links: OnboardingConfig['links'];
}

export function ChapterPanel({ vm, sections, active, links }: ChapterPanelProps) {
  const { t } = useI18n();
  // Stays null unless the active chapter has the finish action.
  const finishButton = useRef<HTMLButtonElement>(null);
  const completing = vm.phase === 'completing';
  const { action } = active;

  // Depends on the id and the count rather than on the section objects, so new texts after a
  // change of locale do not report the chapter again. React runs no effects inside a hidden
  // Activity, so nothing counts as viewed while the intro still covers the panel.
  useEffect(() => vm.usage.shown(active.id, sections.length), [vm, active.id, sections.length]);

  const finish = (click?: MouseEvent) => vm.finish(getCompletionOrigin(click, finishButton.current));
  // Closing on the last chapter counts as finishing. No click is passed on, so the celebration
  // starts at the centre of the finish button and not at the close icon.
  const close = () => (active === sections.at(-1) ? finish() : vm.close());

  // The status paragraph is present from the start and only its text changes, since screen readers
  // announce changes within a live region more reliably than a region that appears already filled.
  return (
    <OnboardingOverlay
      className={classNames('vz-onboarding--panel', completing && 'is-completing')}
      aria-labelledby={TITLE_ID}
      initialFocus="firstControl"
    >
      <div className="vz-onboarding-panel">
        <ChapterList sections={sections} activeId={active.id} links={links} onSelect={(id) => vm.select(id)} />
        <div className="vz-onboarding-panel__chapter">
          <header className="vz-onboarding-panel__header">
            <h2 id={TITLE_ID}>{active.title}</h2>
            <IconButton icon={<X />} label={t('app.onboarding.actions.closeAria')} tooltip={false} onClick={close} />
          </header>
          <ImageVisual section={active} />
          <div className="vz-onboarding-panel__text">
            <Description text={active.description} />
            {action?.type === 'external-link' && action.href && (
              <OnboardingHoverLink
                href={action.href}
                aria-label={t(action.ariaLabelKey)}
                text={t(action.labelKey)}
                icon={<ExternalLink size={16} />}
              />
            )}
            {action?.type === 'finish' && (
              <OnboardingHoverButton
                ref={finishButton}
                text={t(completing ? action.completedLabelKey : action.labelKey)}
                icon={completing ? <Check size={16} /> : <Sparkles size={16} />}
                disabled={completing}
                onClick={finish}
              />
            )}
          </div>
        </div>
      </div>
      <p role="status" className="vz-visually-hidden">
        {completing && t('app.onboarding.actions.completed')}
      </p>
      {vm.celebrationOrigin && <Celebration origin={vm.celebrationOrigin} />}
    </OnboardingOverlay>
  );
}

function Description({ text }: { text: string }) {
  // The supporting lines are their own React keys, so they have to differ within one description.
  const { lead, support } = getDescriptionParts(text);
  return (
    <div className="vz-onboarding-panel__description">
      <p className="vz-onboarding-panel__lead">{lead}</p>
      {support.map((line) => (
        <p key={line}>{line}</p>
      ))}
    </div>
  );
}
