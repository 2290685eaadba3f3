/*
 * Turns the onboarding config into chapters that are ready to show and holds small helpers for
 * presenting them. The texts are looked up at each call, so another language needs a new call.
 */
import type { TextKey } from '@/framework/text/i18n';
import type { OnboardingConfig, OnboardingSection } from './config';

export interface ResolvedSection extends OnboardingSection {
  label: string;
  title: string;
  description: string;
  imageAlt: string;
}

/** The chapters to show, with their texts. A chapter whose label, title or description is empty is left out. */
export function resolveOnboardingSections(config: OnboardingConfig, t: (key: TextKey) => string): ResolvedSection[] {
  if (!config.enabled) return [];
  // Only an explicit `false` hides a chapter; a missing `enabled` shows it. A missing alternative
  // text becomes an empty string and doesn't drop the chapter.
  return config.sections
    .filter((section) => section.enabled !== false && section.id)
    .map((section) => ({
      ...section,
      label: t(section.labelKey),
      title: t(section.titleKey),
      description: t(section.descriptionKey),
      imageAlt: section.imageAltKey ? t(section.imageAltKey) : '',
    }))
    .filter(({ label, title, description }) => label && title && description);
}

export function getDescriptionParts(description: string): { lead: string; support: string[] } {
  // Blank lines vanish before the split, so "A\n\n B " gives the lead "A" and the support ["B"].
  // An empty description gives an empty lead and no support.
  const [lead = '', ...support] = description
    .split('\n')
    .map((line) => line.trim())
    .filter(Boolean);
  return { lead, support };
}

export function isFinishSection(section: OnboardingSection): boolean {
  return section.action?.type === 'finish';
}

/** How chapters and narrative lines are numbered: "01". */
export function twoDigits(number: number): string {
  return String(number).padStart(2, '0');
}
