import { ArrowLeft } from 'lucide-react';
import type { ReactNode } from 'react';
import { classNames } from '@/framework/controls/classNames';
import { VZButton } from '@/framework/controls/VZButton';
import { useI18n } from '@/framework/text/I18nProvider';
import './BackPage.css';

interface BackPageProps {
  onBack(): void;
  /** The list stands beside the page, except in a narrow window. */
  fromList?: boolean;
  children: ReactNode;
}

/** A page of the feature in a place where nothing else leads back. */
export function BackPage({ onBack, fromList, children }: BackPageProps) {
  const { t } = useI18n();
  return (
    <div className={classNames('vz-back-page', fromList && 'vz-back-page--from-list')}>
      <header>
        <VZButton size="sm" variant="ghost" icon={<ArrowLeft />} onClick={onBack}>
          {t('summary.chatSummary.back')}
        </VZButton>
      </header>
      <div className="vz-back-page__content">{children}</div>
    </div>
  );
}
