import { LogOut } from 'lucide-react';
import type { ReactNode } from 'react';
import { ZERuv } from '@/framework/app/ZERuv';
import { classNames } from '@/framework/controls/classNames';
import { Logo } from '@/framework/controls/Logo';
import { Spinner } from '@/framework/controls/Spinner';
import { VZButton } from '@/framework/controls/VZButton';
import { useI18n } from '@/framework/text/I18nProvider';
import './JoinCard.css';

interface JoinCardProps {
  /** An emoji or an avatar above the title. */
  sign: ReactNode;
  title: string;
  description?: ReactNode;
  /** Stands under the card. */
  footer?: ReactNode;
  className?: string;
  testId?: string;
  children: ReactNode;
}

/** The full-window frame of every screen on the way into a space. */
export function JoinCard({ sign, title, description, footer, className, testId, children }: JoinCardProps) {
  const { t } = useI18n();
  return (
    <main className={classNames('vz-join', className)} data-testid={testId}>
      <div className="vz-join__brand">
        <Logo />
        {t('app.common.productName')}
      </div>
      <section className="vz-join__card">
        <div className="vz-join__sign" aria-hidden>
          {sign}
        </div>
        {/* One card turns into the next without a page load, which a screen reader would otherwise miss. */}
        <div aria-live="polite">
          <h1 className="vz-join__title">{title}</h1>
          {description && <p className="vz-join__description">{description}</p>}
        </div>
        <div className="vz-join__actions">{children}</div>
      </section>
      <div className="vz-join__footer">{footer}</div>
    </main>
  );
}

export function WaitingPage() {
  const { t } = useI18n();
  return (
    <main className="vz-join vz-join--waiting">
      <Spinner size="lg" label={t('base.spaceMembers.loading')} />
    </main>
  );
}

/** A sign before a button's label. It is no part of the button's name. */
export function Sign({ children }: { children: string }) {
  return <span aria-hidden>{children}</span>;
}

export function BackButton({ label, onClick }: { label: string; onClick: () => void }) {
  return (
    <VZButton variant="ghost" icon={<Sign>←</Sign>} onClick={onClick}>
      {label}
    </VZButton>
  );
}

export function LogoutLink({ label }: { label: string }) {
  return (
    <VZButton variant="ghost" icon={<LogOut />} onClick={() => void ZERuv.shared.logoutUserInitiated()}>
      {label}
    </VZButton>
  );
}
