// What the pages of the dialog show in place of their rows.
import { Hourglass } from 'lucide-react';
import { EmptyState } from '@/framework/controls/EmptyState';
import { Skeleton } from '@/framework/controls/Skeleton';
import { VZButton } from '@/framework/controls/VZButton';
import { useI18n } from '@/framework/text/I18nProvider';

/**
 * Reserves the place of the rows while they load; the label says in words what is going on.
 */
export function PageLoading() {
  return <Skeleton className="vz-bot-manage__loading" label={useI18n().t('base.botManage.loading')} face={0} />;
}

/**
 * Only the title differs from page to page, the description is shared.
 */
export function ComingSoon({ title }: { title: string }) {
  return <EmptyState icon={<Hourglass />} title={title} description={useI18n().t('base.botManage.stayTuned')} />;
}

/**
 * Keeps no state itself: after `onReload` the caller has to swap it for the loading state.
 */
export function LoadFailed({ onReload }: { onReload(): void }) {
  const { t } = useI18n();
  const action = <VZButton onClick={onReload}>{t('base.botManage.reload')}</VZButton>;
  return <EmptyState error title={t('base.botManage.loadFailed')} action={action} />;
}
