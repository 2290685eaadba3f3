// How the feature's pages open each other. They go by way of their routes, since they would import each other in a circle.
import type { ReactNode } from 'react';
import { ZERuv } from '@/framework/app/ZERuv';
import { rightPane } from '@/framework/leaving/places';
import { MenuPane } from '@/framework/navigation/MenuPane';
import { requestSummaryDetailAction, type SummaryDetailAction } from '../service/pendingActions';
import type { SummaryTaskId, SummaryTaskReference } from '../service/records';
import { BackPage } from './BackPage';

/** What a page may tell the one that it opens. */
export interface CreationOptions {
  source: 'summary_home' | 'summary_list' | 'detail_optimize';
  derivedFromTask?: SummaryTaskReference;
  /** For a space without the workbench. */
  legacyInitialMode?: 'normal' | 'agent';
}

/** At most this wide, the window shows one column at a time, and the menu has to lead to its list. */
const ONE_COLUMN_WIDTH = 640;

const pane = new MenuPane();

export function putSummaryPage(page: ReactNode): void {
  // Only a shared summary has an address of its own, and a reload would lead back to it from any later page.
  if (ZERuv.route.currentPath.startsWith('/s/share/')) ZERuv.route.syncPath('/summary', 'replace');
  pane.put(
    <BackPage fromList onBack={() => ZERuv.routeRight.popToRoot()}>
      {page}
    </BackPage>,
  );
}

/** What stands beside the list while no summary is open: a new one, where there is room for it. */
export function putSummaryHome(): void {
  if (window.innerWidth <= ONE_COLUMN_WIDTH) ZERuv.routeRight.popToRoot();
  else putSummaryPage(ZERuv.route.get('/summary/create'));
}

export function openSummaryHome(): void {
  rightPane.leave(putSummaryHome);
}

/** For a window that has loaded at the menu's address, so that nobody has pressed the menu. */
export function fillSummaryPane(): void {
  if (pane.isUnused) openSummaryHome();
}

export function keepSummaryPaneInStep(isSummaryMenu: boolean): void {
  pane.keepInStep(isSummaryMenu, putSummaryHome);
}

export function openSummaryTask(taskId: SummaryTaskId, action?: SummaryDetailAction): void {
  rightPane.leave(() => {
    requestSummaryDetailAction(taskId, ZERuv.shared.currentSpaceId, action);
    putSummaryPage(ZERuv.route.get('/summary/detail', { taskId }));
  });
}

export function openSummaryCreation(options: CreationOptions): void {
  rightPane.leave(() => putSummaryPage(ZERuv.route.get('/summary/create', options)));
}
