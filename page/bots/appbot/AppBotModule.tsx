/*
 * Registers the apps page with the application: its texts, the route /appbot and an entry in the
 * main menu. The page and both languages are imported on demand, so neither is part of the code
 * loaded at the start.
 */
import { LayoutGrid } from 'lucide-react';
import type { AppModule } from '@/framework/app/appModule';
import { ZERuv } from '@/framework/app/ZERuv';
import { lateView } from '@/framework/late/lateView';
import { Menus } from '@/framework/navigation/menus';
import { registerLateTexts, t } from '@/framework/text/i18n';
import type zhCN from './texts/zh-CN';

declare module '@/framework/text/i18n' {
  interface TextNamespaces {
    appbot: typeof zhCN;
  }
}

const AppBotPage = lateView(() => import('./AppBotPage').then((code) => code.AppBotPage));

/** The main menu "Apps". */
export class AppBotModule implements AppModule {
  id(): string {
    return 'AppBotModule';
  }

  init(): void {
    registerLateTexts('appbot', {
      'zh-CN': () => import('./texts/zh-CN'),
      'en-US': () => import('./texts/en-US'),
    });
    const icon = <LayoutGrid size={20} />;
    ZERuv.route.register('/appbot', () => <AppBotPage />);
    // The title is translated inside the callback, when the menu is built, and not during init,
    // when the late texts may not have arrived yet.
    ZERuv.menus.register('appbot', () => new Menus('appbot', '/appbot', t('appbot.menu.title'), icon, icon), 6000);
  }
}
