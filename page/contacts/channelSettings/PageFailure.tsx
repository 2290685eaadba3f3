import { EmptyState } from '@/framework/controls/EmptyState';
import { VZButton } from '@/framework/controls/VZButton';
import { useI18n } from '@/framework/text/I18nProvider';

/** Stands where a page of the settings has nothing to show, because its load failed. */
export function PageFailure({ reason, onRetry }: { reason: string; onRetry(): unknown }) {
  const { t } = useI18n();
  return (
    <EmptyState
      error
      title={t('base.groupManagement.loadFailed')}
      description={reason}
      action={<VZButton onClick={() => onRetry()}>{t('base.common.retry')}</VZButton>}
    />
  );
}
