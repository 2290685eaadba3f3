import { type ReactNode, useEffect } from 'react';
import { subscribeBus } from '@/framework/app/bus';
import { ZERuv } from '@/framework/app/ZERuv';
import { lateView } from '@/framework/late/lateView';
import type { Channel } from '@/imClient/records';
import type { SummaryConfirmPageProps } from '../confirm/SummaryConfirmPage';
import type { SummaryTaskId } from '../service/records';
import {
  ScheduleListPage,
  SummaryConfirmPage,
  SummaryDetailPage,
  SummaryListPage,
  SummaryShareDetailPage,
  SummaryWorkbenchCreateEntry,
} from './lazyViews';
import { type CreationOptions, fillSummaryPane, keepSummaryPaneInStep, putSummaryPage } from './rightPane';

const StandaloneSummary = lateView(() => import('./StandaloneSummary').then((code) => code.StandaloneSummary));
const StandaloneShare = lateView(() => import('./StandaloneSummary').then((code) => code.StandaloneShare));

/** These lie over the list; the others stand beside it. */
const PAGES_OVER_THE_LIST = ['/summary/schedules', '/summary/confirm'];

export function registerSummaryRoutes(): void {
  const { route } = ZERuv;
  // The router also asks for the address's page without its query.
  const drawTask = ({ taskId }: { taskId?: SummaryTaskId } = {}) =>
    taskId && <SummaryDetailPage taskId={taskId} emitSelection />;
  const drawConfirmation = (page?: SummaryConfirmPageProps) => page?.taskId && <SummaryConfirmPage {...page} />;
  const drawShare = (share: { shareId: string; originChannel?: Channel }) => <SummaryShareDetailPage {...share} />;

  route.register('/summary', () => <SummaryHome />);
  route.register('/summary/create', (options?: CreationOptions) => (
    <SummaryWorkbenchCreateEntry source="summary_home" {...options} />
  ));
  route.register('/summary/detail', drawTask);
  route.register('/summary/share', drawShare);
  route.register('/summary/confirm', drawConfirmation);
  route.register('/summary/schedules', () => <ScheduleListPage />);

  // Without the main window.
  route.register('/s/:taskId', ({ taskId }: { taskId: SummaryTaskId }) => (
    <Standalone>
      <StandaloneSummary taskId={taskId} />
    </Standalone>
  ));
  route.register('/s/share/:shareId', ({ shareId }: { shareId: string }) => (
    <Standalone>
      <StandaloneShare shareId={shareId} />
    </Standalone>
  ));
}

/** Only the main window follows the back and forward buttons. Here the address that they lead to has to be loaded. */
function Standalone({ children }: { children: ReactNode }) {
  useEffect(() => ZERuv.route.addHistoryListener(() => location.reload()), []);
  return children;
}

/** The menu's page. */
function SummaryHome() {
  useEffect(() => {
    openAddressedPage();
    return subscribeBus('vz:active-menu-changed', () => keepSummaryPaneInStep(ZERuv.currentMenuId === 'summary'));
  }, []);
  return <SummaryListPage />;
}

/** The main window knows the menus' own addresses only, and draws the menu's page for all that lies below. */
function openAddressedPage(): void {
  const path = ZERuv.route.addressPath();
  const page =
    path.startsWith('/summary/') &&
    ZERuv.route.get(path, Object.fromEntries(new URLSearchParams(globalThis.location?.search)));
  if (page && !PAGES_OVER_THE_LIST.includes(path)) {
    putSummaryPage(page);
  } else {
    fillSummaryPane();
    if (page) ZERuv.routeLeft.push(page);
  }
}
