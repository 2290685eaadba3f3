/*
 * Describes what the onboarding shows: whether it runs, whether the intro plays, the outside links
 * and the ordered chapters. Each chapter holds text keys and a picture name rather than text or
 * images, and may carry one action, either an outside link or the finish of the run. The link
 * addresses come from the build's environment and may be undefined.
 */
import type { TextKey } from '@/framework/text/i18n';

/** Names one of the drawings in `pictures/`. Only the name stands here, so that the gate doesn't load them. */
export type PictureName =
  'organization' | 'threads' | 'following' | 'groupMd' | 'smartSummary' | 'webhook' | 'browserExtension' | 'createBot';

export interface ExternalLinkAction {
  type: 'external-link';
  labelKey: TextKey;
  ariaLabelKey: TextKey;
  href?: string;
}

export interface FinishAction {
  type: 'finish';
  labelKey: TextKey;
  completedLabelKey: TextKey;
}

export interface OnboardingSection {
  id: string;
  labelKey: TextKey;
  titleKey: TextKey;
  /** Several lines: a lead and its support. */
  descriptionKey: TextKey;
  imageAltKey?: TextKey;
  image: PictureName;
  enabled?: boolean;
  /**
   * The `type` field tells the two actions apart; only the finish action has a second label, for
   * when it is done.
   */
  action?: ExternalLinkAction | FinishAction;
}

export interface OnboardingConfig {
  enabled: boolean;
  intro: { enabled: boolean };
  /** Each deployment has its own addresses. A link without one is not shown. */
  links: { openSourceUrl?: string; aboutCorvelleUrl?: { zhCN?: string; enUS?: string } };
  sections: readonly OnboardingSection[];
}

/**
 * The id and the group are independent: section('subspaces', 'threads') has the id `subspaces`,
 * but takes its picture and its keys, such as `app.onboarding.sections.threads.label`, from
 * `threads`. Renaming a group therefore means renaming its text keys as well.
 */
function section(id: string, group: PictureName, action?: OnboardingSection['action']): OnboardingSection {
  return {
    id,
    labelKey: `app.onboarding.sections.${group}.label`,
    titleKey: `app.onboarding.sections.${group}.title`,
    descriptionKey: `app.onboarding.sections.${group}.description`,
    imageAltKey: group === 'organization' ? undefined : `app.onboarding.sections.${group}.imageAlt`,
    image: group,
    action,
  };
}

export const defaultOnboardingConfig: OnboardingConfig = {
  enabled: true,
  intro: { enabled: true },
  links: {
    openSourceUrl: import.meta.env.BUILD_OPEN_SOURCE_URL,
    aboutCorvelleUrl: { zhCN: import.meta.env.BUILD_ABOUT_URL_ZH_CN, enUS: import.meta.env.BUILD_ABOUT_URL_EN_US },
  },
  sections: [
    section('workspace', 'organization'),
    section('subspaces', 'threads'),
    section('favorites', 'following'),
    section('group-md', 'groupMd'),
    section('smart-summary', 'smartSummary'),
    section('webhook', 'webhook'),
    section('browser-extension', 'browserExtension', {
      type: 'external-link',
      labelKey: 'app.onboarding.actions.installExtension',
      ariaLabelKey: 'app.onboarding.actions.installExtensionAria',
      href: import.meta.env.BUILD_BROWSER_EXTENSION_URL,
    }),
    section('create-bot', 'createBot', {
      type: 'finish',
      labelKey: 'app.onboarding.actions.finish',
      completedLabelKey: 'app.onboarding.actions.completed',
    }),
  ],
};
