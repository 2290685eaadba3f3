/*
 * Shows a shared summary inside a dialog, with the head and the foot in place from the start and
 * only the body changing between skeleton, text and error. It makes its own ShareVM and so loads
 * the share independently of SummaryShareDetailPage. Closing and moving on to the details are left
 * to the caller's callbacks.
 */
import { X } from 'lucide-react';
import { IconButton } from '@/framework/controls/IconButton';
import { Notice } from '@/framework/controls/Notice';
import { Skeleton } from '@/framework/controls/Skeleton';
import { VZButton } from '@/framework/controls/VZButton';
import { useI18n } from '@/framework/text/I18nProvider';
import { useViewModel } from '@/framework/viewModel/useViewModel';
import { ShareVM } from './ShareVM';
import { SummaryShareContent } from './SummaryShareContent';
import './SummarySharePreviewFeature.css';

interface SummarySharePreviewFeatureProps {
  shareId: string;
  onClose(): void;
  onOpenDetail(): void;
}

/** The content of the dialog that a summary's card in a chat opens. */
export function SummarySharePreviewFeature({ shareId, onClose, onOpenDetail }: SummarySharePreviewFeatureProps) {
  const { t } = useI18n();
  // ShareVM clears the snapshot when it records a failure, so the body draws just one of its three
  // parts at a time. The snapshot also enables the button for the details, which stays disabled
  // during loading and after a failure.
  const { snapshot, hasFailed } = useViewModel(() => new ShareVM(shareId));
  return (
    <section className="vz-share-preview">
      <header className="vz-share-preview__head">
        <div>
          <h2>{t('summary.share.fullTitle')}</h2>
          {snapshot && <p>{snapshot.title || t('summary.share.defaultTitle')}</p>}
        </div>
        <IconButton icon={<X />} label={t('summary.share.close')} tooltip={false} onClick={onClose} />
      </header>
      <div className="vz-share-preview__body">
        {snapshot && <SummaryShareContent snapshot={snapshot} />}
        {hasFailed && <Notice tone="error">{t('summary.share.unavailable')}</Notice>}
        {!snapshot && !hasFailed && <Skeleton label={t('summary.share.loading')} face={0} />}
      </div>
      <footer className="vz-share-preview__foot">
        <VZButton onClick={onClose}>{t('summary.share.close')}</VZButton>
        <VZButton variant="primary" disabled={!snapshot} onClick={onOpenDetail}>
          {t('summary.share.viewDetails')}
        </VZButton>
      </footer>
    </section>
  );
}
