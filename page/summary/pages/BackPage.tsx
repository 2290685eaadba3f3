import { ArrowLeft } from 'lucide-react';
import type { ReactNode } from 'react';
import { VZButton } from '@/framework/controls/VZButton';
import { useI18n } from '@/framework/text/I18nProvider';
import './BackPage.css';

/** A page of the feature in a place where nothing else leads back. */
export function BackPage({ onBack, children }: { onBack(): void; children: ReactNode }) {
  const { t } = useI18n();
  return (
    <div className="vz-back-page">
      <header>
        <VZButton size="sm" variant="ghost" icon={<ArrowLeft />} onClick={onBack}>
          {t('summary.chatSummary.back')}
        </VZButton>
      </header>
      <div className="vz-back-page__content">{children}</div>
    </div>
  );
}
