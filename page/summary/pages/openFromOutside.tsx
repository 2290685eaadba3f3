// The ways into the feature for cards and links in chats. Anybody can write one, so the space that it names is entered
// only if it is one of the user's.
import { bus } from '@/framework/app/bus';
import { ZERuv } from '@/framework/app/ZERuv';
import { lateCode } from '@/framework/late/lateCode';
import { rightPane } from '@/framework/leaving/places';
import { t } from '@/framework/text/i18n';
import type { Channel } from '@/imClient/records';
import type { SummaryTaskId } from '../service/records';
import { SummarySharePreviewFeature } from './lazyViews';
import { putSummaryPage } from './rightPane';

export const taskCalls = lateCode(() => import('../service/calls/tasks'));

const openingShares = new Set<string>();

export function openSummaryDetail(taskId: SummaryTaskId, spaceId?: string): void {
  enterSummaries(spaceId, () => putSummaryPage(ZERuv.route.get('/summary/detail', { taskId })));
}

export function openSummarySharePreview(shareId: string, spaceId?: string, originChannel?: Channel): void {
  enterSpace(spaceId, () => {
    const host = ZERuv.shared.baseContext;
    const close = () => host?.hideGlobalModal();
    function openDetail() {
      close();
      void openSummaryShareDetail(shareId, spaceId, originChannel);
    }
    host?.showGlobalModal({
      width: 800,
      closable: false,
      className: 'vz-share-dialog',
      ariaLabel: t('summary.share.fullTitle'),
      onCancel: close,
      body: <SummarySharePreviewFeature shareId={shareId} onClose={close} onOpenDetail={openDetail} />,
    });
  });
}

/** Whoever may open the summary itself gets that. A share that can't be fetched says so on its page. */
export async function openSummaryShareDetail(
  shareId: string,
  spaceId?: string,
  originChannel?: Channel,
): Promise<void> {
  if (openingShares.has(shareId)) return;
  openingShares.add(shareId);
  const whereAsked = currentPlace();
  const share = await taskCalls
    .load()
    .then(({ getSummaryShare }) => getSummaryShare(shareId, spaceId))
    .catch(() => undefined);
  openingShares.delete(shareId);
  // Whoever has gone elsewhere meanwhile stays there.
  if (whereAsked !== currentPlace()) return;

  if (share?.source_accessible) {
    openSummaryDetail(share.snapshot.task_id, share.snapshot.space_id || spaceId);
    return;
  }
  enterSummaries(spaceId, () => {
    putSummaryPage(ZERuv.route.get('/summary/share', { shareId, originChannel }));
    // The space that the window is really in, for that is where a reload asks.
    const space = encodeURIComponent(ZERuv.shared.currentSpaceId);
    ZERuv.route.syncPath(`/s/share/${encodeURIComponent(shareId)}?sp=${space}`, 'replace');
  });
}

function currentPlace(): string {
  const { currentSpaceId, openChannel } = ZERuv.shared;
  return [currentSpaceId, ZERuv.currentMenuId, openChannel?.getChannelKey()].join(':');
}

function enterSummaries(spaceId: string | undefined, open: () => void): void {
  function goToMenu() {
    const { currentMenuId, switchToMenuById } = ZERuv;
    const show = () => {
      ZERuv.routeLeft.popToRoot();
      open();
      // It may be newer than the list.
      bus.emit('summary-list-refresh-requested');
    };
    if (switchToMenuById && currentMenuId !== 'summary') switchToMenuById('summary', show);
    else show();
  }
  enterSpace(spaceId, () => rightPane.leave(goToMenu));
}

function enterSpace(spaceId: string | undefined, proceed: () => void): void {
  if (ZERuv.enterSpace) ZERuv.enterSpace(spaceId, proceed);
  else proceed();
}
