import type { ReactNode } from 'react';

export function SettingsSection({ title, children }: { title: string; children: ReactNode }) {
  return (
    <section className="vz-settings__section">
      <h3 className="vz-settings__heading">{title}</h3>
      {children}
    </section>
  );
}

interface SettingsRowProps {
  title: string;
  description?: string;
  /** The control at the row's end. */
  children?: ReactNode;
}

export function SettingsRow({ title, description, children }: SettingsRowProps) {
  return (
    <div className="vz-settings__row">
      <div className="vz-settings__text">
        <div>{title}</div>
        {description && <p className="vz-settings__description">{description}</p>}
      </div>
      {children}
    </div>
  );
}
