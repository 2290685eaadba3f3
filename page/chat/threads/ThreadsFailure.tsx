import { EmptyState } from '@/framework/controls/EmptyState';
import { VZButton } from '@/framework/controls/VZButton';
import { useI18n } from '@/framework/text/I18nProvider';

export function ThreadsFailure({ reason, onRetry }: { reason: string; onRetry(): void }) {
  const { t } = useI18n();
  return (
    <EmptyState
      error
      className="vz-threads__state"
      title={t('base.threadPanel.loadFailed')}
      description={reason}
      action={<VZButton onClick={onRetry}>{t('base.threadList.retry')}</VZButton>}
    />
  );
}
