/*
 * Hooks the mail pages into the app: init registers the texts, two routes and the menu entry. The
 * views and texts sit behind dynamic imports, so registering them does not yet load their code.
 */
import { Mail } from 'lucide-react';
import type { AppModule } from '@/framework/app/appModule';
import { ZERuv } from '@/framework/app/ZERuv';
import { lateView } from '@/framework/late/lateView';
import { Menus } from '@/framework/navigation/menus';
import { registerLateTexts, t } from '@/framework/text/i18n';
import { MAIL_AUTHORIZE_PATH, resolveMailAuthorizeSearch } from './authorize/authorizeLink';
import { openInbox } from './rightPane';
import type zhCN from './texts/zh-CN';
import './mailEvents';

/**
 * Exists for the type checker only. The texts themselves are registered in init, under the same
 * name.
 */
declare module '@/framework/text/i18n' {
  interface TextNamespaces {
    mail: typeof zhCN;
  }
}

const MailSidebar = lateView(() => import('./sidebar/MailSidebar').then((code) => code.MailSidebar));
const MailAuthorizationPage = lateView(() =>
  import('./authorize/MailAuthorizationPage').then((code) => code.MailAuthorizationPage),
);

/** The main menu "Mail", which the configuration can switch off, and the page to which a bot's link leads. */
export class MailModule implements AppModule {
  id(): string {
    return 'MailModule';
  }

  init(): void {
    registerLateTexts('mail', {
      'zh-CN': () => import('./texts/zh-CN'),
      'en-US': () => import('./texts/en-US'),
    });
    const icon = <Mail size={20} />;
    ZERuv.route.register('/mail', () => <MailSidebar />, { hostShell: () => ZERuv.route.get('/') });
    // The page takes the code out of the address.
    const initialSearch = resolveMailAuthorizeSearch(ZERuv.route.addressPath(), globalThis.location?.search ?? '');
    // The closure keeps the query as it was at init, so the page still gets the code when it
    // mounts after the address was cleaned. The default argument lets the route open without
    // parameters.
    ZERuv.route.register(MAIL_AUTHORIZE_PATH, ({ onSessionExpired }: { onSessionExpired?(): void } = {}) => (
      <MailAuthorizationPage initialSearch={initialSearch} onSessionExpired={onSessionExpired} />
    ));
    // The switch is read each time this factory runs, not once at init, and null stands for no
    // entry.
    ZERuv.menus.register(
      'mail',
      () =>
        ZERuv.remoteConfig.mailOn ? new Menus('mail', '/mail', t('mail.menu.title'), icon, icon, showInbox) : null,
      4005,
    );
  }
}

function showInbox(): void {
  ZERuv.routeLeft.popToRoot();
  openInbox();
}
