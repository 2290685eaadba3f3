/*
 * Shows one shared summary as a page: a skeleton while ShareVM has neither a snapshot nor a
 * failure, the text and its source once there is a snapshot, and an error with a retry button
 * after a failure. Snapshot is a component of its own, so that its hook for the window's title
 * runs only while there is a summary to name.
 */
import { ArrowLeft } from 'lucide-react';
import { useEffect, useState } from 'react';
import { ZERuv } from '@/framework/app/ZERuv';
import { EmptyState } from '@/framework/controls/EmptyState';
import { Skeleton } from '@/framework/controls/Skeleton';
import { VZButton } from '@/framework/controls/VZButton';
import { useI18n } from '@/framework/text/I18nProvider';
import { titleContextStore } from '@/framework/title/titleContextStore';
import { useViewModel } from '@/framework/viewModel/useViewModel';
import type { Channel } from '@/imClient/records';
import { useSpaceLeft } from '../../detail/useSpaceLeft';
import type { SummaryShareSnapshot } from '../../service/records';
import { PageHead } from '../PageHead';
import { putSummaryHome } from '../rightPane';
import { SelectedSourcesPanel } from './SelectedSourcesPanel';
import { ShareVM } from './ShareVM';
import { SummaryShareContent } from './SummaryShareContent';
import './SummaryShareDetailPage.css';

interface SummaryShareDetailPageProps {
  shareId: string;
  /** The chat that the user came from. */
  originChannel?: Channel;
}

/** A shared summary on a page of its own, for whoever may not open the summary itself. */
export function SummaryShareDetailPage({ shareId, originChannel }: SummaryShareDetailPageProps) {
  const { t } = useI18n();
  const vm = useViewModel(() => new ShareVM(shareId));
  useSpaceLeft(putSummaryHome);
  const { snapshot, hasFailed } = vm;
  if (snapshot) return <Snapshot snapshot={snapshot} originChannel={originChannel} />;
  if (!hasFailed) return <Skeleton label={t('summary.share.loading')} face={0} />;
  return (
    <EmptyState
      error
      title={t('summary.share.unavailable')}
      action={<VZButton onClick={() => void vm.load()}>{t('summary.share.retry')}</VZButton>}
    />
  );
}

function Snapshot({ snapshot, originChannel }: { snapshot: SummaryShareSnapshot; originChannel?: Channel }) {
  const { t } = useI18n();
  // A title of blanks trims to nothing, so the heading takes the default title while
  // useWindowTitle sets none.
  const title = snapshot.title?.trim() ?? '';
  useWindowTitle(title);
  return (
    <article className="vz-share-page">
      <PageHead title={title || t('summary.share.defaultTitle')}>
        {originChannel && (
          <VZButton
            size="sm"
            variant="ghost"
            icon={<ArrowLeft />}
            onClick={() => ZERuv.endpoints.showConversation(originChannel)}
          >
            {t('summary.share.backToChat')}
          </VZButton>
        )}
      </PageHead>
      <div className="vz-share-page__body">
        <SummaryShareContent snapshot={snapshot} />
        <SelectedSourcesPanel name={snapshot.source_name} />
      </div>
    </article>
  );
}

/**
 * Enters the summary's title together with the menu's translated one in the title store, for as
 * long as the component is mounted.
 */
function useWindowTitle(primaryTitle: string): void {
  const moduleTitle = useI18n().t('summary.menu.title');
  // Kept in state, so that each render passes the same symbol. Two symbols with the same
  // description still differ, so each mounted page has an owner of its own, and set and clear name
  // the same one.
  const [owner] = useState(() => Symbol('shared summary'));
  // The cleanup also runs before the effect is repeated, so a changed title or language clears the
  // earlier entry before the new one is set. Without a title nothing is set, and there is nothing
  // to clear.
  useEffect(() => {
    if (!primaryTitle) return;
    titleContextStore.set('summary', { primaryTitle, moduleTitle }, owner);
    return () => titleContextStore.clear('summary', owner);
  }, [primaryTitle, moduleTitle, owner]);
}
