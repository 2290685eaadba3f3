/*
 * Registers the `contacts` texts, which are imported per language on demand, and types their keys
 * after the Chinese texts.
 */
import type { AppModule } from '@/framework/app/appModule';
import { registerLateTexts } from '@/framework/text/i18n';
import type zhCN from './texts/zh-CN';

declare module '@/framework/text/i18n' {
  interface TextNamespaces {
    contacts: typeof zhCN;
  }
}

export class ContactsModule implements AppModule {
  id(): string {
    return 'ContactsModule';
  }

  init(): void {
    registerLateTexts('contacts', {
      'zh-CN': () => import('./texts/zh-CN'),
      'en-US': () => import('./texts/en-US'),
    });
  }
}
