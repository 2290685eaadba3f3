import { ArrowLeft } from 'lucide-react';
import type { ReactNode } from 'react';
import { classNames } from '@/framework/controls/classNames';
import { IconButton } from '@/framework/controls/IconButton';
import { PlaceContext, useInnerPlace } from '@/framework/leaving/useUnfinishedWork';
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
  const place = useInnerPlace();
  return (
    <div className={classNames('vz-back-page', fromList && 'vz-back-page--from-list')}>
      <IconButton
        className="vz-back-page__back"
        icon={<ArrowLeft />}
        label={t('summary.chatSummary.back')}
        keepFocus
        onClick={() => place.leave(onBack)}
      />
      <div className="vz-back-page__content">
        <PlaceContext value={place}>{children}</PlaceContext>
      </div>
    </div>
  );
}
