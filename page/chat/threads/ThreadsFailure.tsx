/*
 * Shows a failed load with its reason and a button to try again, naming the list as what failed
 * unless a title is given.
 */
import { EmptyState } from '@/framework/controls/EmptyState';
import { VZButton } from '@/framework/controls/VZButton';
import { useI18n } from '@/framework/text/I18nProvider';

interface ThreadsFailureProps {
  /** Of what could not be loaded, unless that is the list. */
  title?: string;
  /**
   * Can be empty; the list counts only undefined as no failure.
   */
  reason: string;
  onRetry(): void;
}

export function ThreadsFailure({ title, reason, onRetry }: ThreadsFailureProps) {
  const { t } = useI18n();
  return (
    <EmptyState
      error
      className="vz-threads__state"
      title={title ?? t('base.threadPanel.loadFailed')}
      description={reason}
      action={<VZButton onClick={onRetry}>{t('base.threadList.retry')}</VZButton>}
    />
  );
}
