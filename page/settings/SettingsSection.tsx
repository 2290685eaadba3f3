// What every page of the settings centre is made of.
import { ArrowLeft, ChevronRight, ExternalLink } from 'lucide-react';
import { type ComponentProps, type ReactNode, useId } from 'react';
import { Tag } from '@/framework/controls/Tag';
import { VZButton } from '@/framework/controls/VZButton';
import { useSettingsT } from './settingsTexts';
import './SettingsSection.css';

interface SettingsPageFrameProps {
  title: ReactNode;
  description?: string;
  /** Beside the title. */
  action?: ReactNode;
  children: ReactNode;
}

export function SettingsPageFrame({ title, description, action, children }: SettingsPageFrameProps) {
  return (
    <>
      <header className="vz-settings__header">
        <div>
          <h2 className="vz-settings__title">{title}</h2>
          {description && <p className="vz-settings__description">{description}</p>}
        </div>
        {action}
      </header>
      {children}
    </>
  );
}

/** Leads out of a page that stands in another's place. It takes over the focus from the control that opened it. */
export function SettingsBackButton({ label, onClick }: { label: string; onClick(): void }) {
  return (
    <VZButton autoFocus className="vz-settings__back" variant="ghost" size="sm" icon={<ArrowLeft />} onClick={onClick}>
      {label}
    </VZButton>
  );
}

export function SettingsSection({ title, children }: { title: string; children: ReactNode }) {
  const titleId = useId();
  return (
    <section className="vz-settings__section" aria-labelledby={titleId}>
      <h3 id={titleId} className="vz-settings__heading">
        {title}
      </h3>
      {children}
    </section>
  );
}

interface SettingsRowProps {
  title: string;
  description?: ReactNode;
  /** Makes the whole row a button. */
  onClick?(): void;
  /** The control at the row's end. */
  children?: ReactNode;
}

export function SettingsRow({ title, description, onClick, children }: SettingsRowProps) {
  const text = (
    <span className="vz-settings__text">
      <span>{title}</span>
      {description && <span className="vz-settings__description">{description}</span>}
    </span>
  );
  return onClick ? (
    <button type="button" className="vz-settings__row vz-settings__row--action" aria-label={title} onClick={onClick}>
      {text}
      <ChevronRight size={16} />
    </button>
  ) : (
    <div className="vz-settings__row">
      {text}
      {children}
    </div>
  );
}

/** Opens in a new window, or in the system's browser. Without an address there is no link. */
export function OutsideLink({ href, children, ...attributes }: ComponentProps<'a'>) {
  if (!href) return null;
  return (
    <a className="vz-settings__link" href={href} target="_blank" rel="noopener noreferrer" {...attributes}>
      {children}
      <ExternalLink size={14} />
    </a>
  );
}

export function ExternalSettingsRow({
  title,
  ...link
}: { title: string } & Pick<ComponentProps<'a'>, 'href' | 'onClick'>) {
  return (
    <OutsideLink className="vz-settings__row vz-settings__row--action" {...link}>
      <span className="vz-settings__text">{title}</span>
    </OutsideLink>
  );
}

const TAG_TONES = { neutral: undefined, success: 'success', danger: 'error', attention: 'warning' } as const;

export type StatusTone = keyof typeof TAG_TONES;

export function SettingsStatusTag({ tone = 'neutral', label }: { tone?: StatusTone; label: string }) {
  return (
    <Tag role="status" tone={TAG_TONES[tone]}>
      {label}
    </Tag>
  );
}

/** Stands in for a control that doesn't exist here. */
export function ComingSoonTag() {
  return <SettingsStatusTag label={useSettingsT()('value.comingSoon')} />;
}
