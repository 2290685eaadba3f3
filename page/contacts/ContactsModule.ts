import type { AppModule } from '@/framework/app/appModule';
import { i18n } from '@/framework/text/i18n';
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
    i18n.registerNamespace('contacts', {
      'zh-CN': () => import('./texts/zh-CN'),
      'en-US': () => import('./texts/en-US'),
    });
  }
}
