import type { AppModule } from '@/framework/app/appModule';
import { registerLateTexts } from '@/framework/text/i18n';
import type zhCN from './texts/skillMarket/zh-CN';

declare module '@/framework/text/i18n' {
  interface TextNamespaces {
    skillMarket: typeof zhCN;
  }
}

/** The texts of skills and reviews. The pages that show them are registered by the market's shell. */
export class SkillMarketModule implements AppModule {
  id(): string {
    return 'SkillMarketModule';
  }

  init(): void {
    registerLateTexts('skillMarket', {
      'zh-CN': () => import('./texts/skillMarket/zh-CN'),
      'en-US': () => import('./texts/skillMarket/en-US'),
    });
  }
}
