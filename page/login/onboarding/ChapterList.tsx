/*
 * Renders the side column of the chapter view: the numbered list of chapters and, below it, the
 * links to outside pages. It keeps no state of its own. A click only reports the chapter's id
 * through onSelect, and the mark on the current row follows when the parent passes a new activeId.
 */
import { Building2, CodeXml, type LucideIcon } from 'lucide-react';
import { classNames } from '@/framework/controls/classNames';
import { Logo } from '@/framework/controls/Logo';
import { useI18n } from '@/framework/text/I18nProvider';
import type { OnboardingConfig } from './config';
import { isFinishSection, type ResolvedSection, twoDigits } from './sections';
import './ChapterList.css';

interface ChapterListProps {
  /**
   * The order here gives the numbers: the section at index 0 is shown as 01.
   */
  sections: readonly ResolvedSection[];
  activeId: string;
  links: OnboardingConfig['links'];
  onSelect(id: string): void;
}

export function ChapterList({ sections, activeId, links, onSelect }: ChapterListProps) {
  const { t, locale } = useI18n();
  // An undefined aria-current leaves the attribute out, so just the active row carries it. The
  // about link has two addresses: en-US takes enUS and every other locale takes zhCN.
  return (
    <nav className="vz-onboarding-nav" aria-label={t('app.onboarding.dialog.sectionsAria')}>
      <h2 className="vz-onboarding-nav__heading">
        <Logo size={24} />
        {t('app.onboarding.nav.welcome')}
      </h2>
      <ol className="vz-onboarding-nav__list">
        {sections.map((section, index) => (
          <li key={section.id} className={classNames(isFinishSection(section) && 'vz-onboarding-nav__finale')}>
            <button
              type="button"
              className="vz-onboarding-nav__row"
              aria-current={section.id === activeId ? 'step' : undefined}
              onClick={() => onSelect(section.id)}
            >
              <span className="vz-onboarding-nav__number">{twoDigits(index + 1)}</span> {section.label}
            </button>
          </li>
        ))}
      </ol>
      <div className="vz-onboarding-nav__links">
        <ResourceLink
          href={links.openSourceUrl}
          icon={CodeXml}
          text={t('app.onboarding.links.openSource')}
          testId="onboarding-opensource-link"
        />
        <ResourceLink
          href={links.aboutCorvelleUrl?.[locale === 'en-US' ? 'enUS' : 'zhCN']}
          icon={Building2}
          text={t('app.onboarding.links.aboutCorvelle')}
          testId="onboarding-about-link"
        />
      </div>
    </nav>
  );
}

interface ResourceLinkProps {
  href?: string;
  icon: LucideIcon;
  text: string;
  /** The usage tracker recognises the link by it. */
  testId: string;
}

function ResourceLink({ href, icon: Icon, text, testId }: ResourceLinkProps) {
  // A missing or empty address drops the link, which is how a configuration leaves one out.
  if (!href) return null;
  // The page opens in a new tab, and rel keeps it from reaching this window through window.opener
  // or receiving a referrer.
  return (
    <a className="vz-onboarding-nav__row" href={href} target="_blank" rel="noopener noreferrer" data-testid={testId}>
      <Icon size={16} />
      {text}
    </a>
  );
}
