import { Zoz } from '@/framework/analytics/zoz';
import type { AppModule } from '@/framework/app/appModule';
import { bus } from '@/framework/app/bus';
import { ZERuv } from '@/framework/app/ZERuv';
import { Menus } from '@/framework/navigation/menus';
import { registerLateTexts, t } from '@/framework/text/i18n';
import { subscribeSpaceEntered } from '@/im/spaces/subscribeSpaceEntered';
import { getSummaryAttentionBadge } from './attention/badge';
import { listenToSummaryEvent } from './events';
import { openSummaryDetail, openSummaryShareDetail, openSummarySharePreview, taskCalls } from './pages/openFromOutside';
import { registerSummaryChatExtension } from './pages/panel/registerChatExtension';
import { registerSummaryRoutes } from './pages/registerRoutes';
import { openSummaryCreation, putSummaryHome } from './pages/rightPane';
import { SummaryMenuIcon } from './SummaryMenuIcon';
import { leaveConversations } from './service/leftConversations';
import { summaryTexts } from './texts/summaryTexts';

export class SummaryModule implements AppModule {
  id(): string {
    return 'SummaryModule';
  }

  init(): void {
    registerLateTexts('summary', summaryTexts);
    registerSummaryRoutes();
    registerSummaryChatExtension();
    ZERuv.menus.register('summary', summaryMenu, 4002);

    ZERuv.openSummaryDetail = openSummaryDetail;
    ZERuv.openSummarySharePreview = openSummarySharePreview;
    ZERuv.openSummaryShareDetail = (...share) => void openSummaryShareDetail(...share);
    ZERuv.searchChatCandidates = async (query) => (await taskCalls.load()).getChatCandidates(query);

    window.addEventListener('pagehide', leaveConversations);
    subscribeSpaceEntered(() => bus.emit('summary-space-changed'));
    listenToSummaryEvent('summary-open-chat-with-reference', (derivedFromTask) =>
      openSummaryCreation({ source: 'detail_optimize', legacyInitialMode: 'agent', derivedFromTask }),
    );
  }
}

function summaryMenu(): Menus {
  const icon = <SummaryMenuIcon />;
  const menu = new Menus('summary', '/summary', t('summary.menu.title'), icon, icon, enterSummaries);
  menu.shortTitle = t('summary.menu.titleShort');
  menu.badge = getSummaryAttentionBadge();
  return menu;
}

function enterSummaries(again = false): void {
  if (!again) Zoz.shared.track('smart_summary_module_entered');
  ZERuv.routeLeft.popToRoot();
  putSummaryHome();
}
