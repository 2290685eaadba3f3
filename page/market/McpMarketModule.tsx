import { ShoppingBag } from 'lucide-react';
import { Zoz } from '@/framework/analytics/zoz';
import type { AppModule } from '@/framework/app/appModule';
import { subscribeBus } from '@/framework/app/bus';
import { ZERuv } from '@/framework/app/ZERuv';
import { lateView } from '@/framework/late/lateView';
import { Menus } from '@/framework/navigation/menus';
import { registerLateTexts, t } from '@/framework/text/i18n';
import { MARKET_PAGES, SKILLS_PATH } from './shell/marketPages';
import type texts from './texts/mcp/zh-CN';

declare module '@/framework/text/i18n' {
  interface TextNamespaces {
    mcp: typeof texts;
  }
}

const MarketSidebar = lateView(() => import('./shell/MarketSidebar').then((code) => code.MarketSidebar));

/** The main menu "Markets", with a page for each kind of asset. */
export class McpMarketModule implements AppModule {
  id(): string {
    return 'McpMarketModule';
  }

  init(): void {
    registerLateTexts('mcp', {
      'zh-CN': () => import('./texts/mcp/zh-CN'),
      'en-US': () => import('./texts/mcp/en-US'),
    });
    const shell = { hostShell: () => ZERuv.route.get('/') };
    ZERuv.route.register('/mcp-market', () => <MarketSidebar />, shell);
    for (const [path, Page] of Object.entries(MARKET_PAGES)) ZERuv.route.register(path, () => <Page />, shell);

    const icon = <ShoppingBag size={20} />;
    ZERuv.menus.register(
      'mcp-market',
      () => new Menus('mcp-market', '/mcp-market', t('mcp.menu.title'), icon, icon, enterMarket),
      5003,
    );
  }
}

/** Every press of the menu leads to the skills. */
function enterMarket(again = false): void {
  if (!again) {
    Zoz.shared.track('market_module_entered', { default_tab: 'skills' });
    // The user may go back before the sidebar is there, which otherwise sees to it.
    const stop = subscribeBus('vz:active-menu-changed', ({ menuId }) => {
      if (menuId === 'mcp-market') return;
      stop();
      ZERuv.routeRight.popToRoot();
    });
  }
  ZERuv.routeLeft.popToRoot();
  ZERuv.routeRight.replaceToRoot(ZERuv.route.get(SKILLS_PATH));
  // In the place of the menu's own path, which shows the same.
  ZERuv.route.syncPath(SKILLS_PATH, 'replace');
}
