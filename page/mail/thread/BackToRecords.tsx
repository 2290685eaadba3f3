import { ArrowLeft } from 'lucide-react';
import type { ReactNode } from 'react';
import { IconButton } from '@/framework/controls/IconButton';
import { useI18n } from '@/framework/text/I18nProvider';

interface WayBack {
  onBack(): void;
}

/** Shows only where the list has no room beside the mail. */
export function BackToRecords({ onBack }: WayBack) {
  const { t } = useI18n();
  return (
    <IconButton
      className="vz-mail-toolbar__back"
      icon={<ArrowLeft />}
      label={t('mail.actions.backToRecords')}
      onClick={onBack}
    />
  );
}

/** The reading pane without a mail, from which the way back leads, too. */
export function EmptyReader({ onBack, children }: WayBack & { children: ReactNode }) {
  return (
    <div className="vz-mail-reader">
      <div className="vz-mail-toolbar vz-mail-toolbar__back">
        <BackToRecords onBack={onBack} />
      </div>
      {children}
    </div>
  );
}
