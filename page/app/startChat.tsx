/*
 * Brings up the chat page, from the service address to the first drawing. The shared `ZERuv`
 * object carries the state: the client is configured first, then the login is loaded, then texts
 * and modules are registered, and the application starts on top of these. Rendering comes last,
 * with a callback from the preloading of the first screen.
 */
import { Zoz } from '@/framework/analytics/zoz';
import { subscribeBus } from '@/framework/app/bus';
import { ZERuv } from '@/framework/app/ZERuv';
import { holdFetchingAhead } from '@/framework/late/lateCode';
import { refuseEmptyStyles } from '@/framework/late/refuseEmptyStyles';
import { guardPageEnd } from '@/framework/leaving/guardPageEnd';
import { resolveApiURL } from '@/framework/rest/resolveApiUrl';
import { keepToService } from '@/framework/session/sessionScope';
import { i18n } from '@/framework/text/i18n';
import { configureHtmlAttachmentRuntime, storedAttachmentSession } from '@/preview/html/runtime/session';
import { startSummaryAttentionPolling } from '@/summary/attention/startAttention';
import { App } from './gate/App';
import { takeUpRenewedLogin } from './gate/chooseScreen';
import { preloadFirstScreen } from './gate/lateScreens';
import { watchReturnedLogins } from './gate/returnedLogins';
import { keepWayBackToLink } from './gate/wayBack';
import { modules } from './modules';
import { renderPage } from './renderPage';
import { serviceAddress } from './serviceAddress';
import { appTexts } from './texts/appTexts';

/** Starts the chat application. Every step relies on the ones before it. */
export function startChat(): void {
  configureClient();
  // Needs the address that `configureClient` has just resolved.
  keepToService(ZERuv.apiClient.config.apiURL);
  ZERuv.loginInfo.load();
  takeUpRenewedLogin();
  watchReturnedLogins();
  configureAttachments();
  startTexts();
  // Taken before the modules register, so that fetching ahead is held from then on. The release
  // goes to `preloadFirstScreen`.
  const letOthersBegin = holdFetchingAhead();
  for (const module of modules) ZERuv.shared.registerModule(module);

  refuseEmptyStyles();
  guardPageEnd();
  keepWayBackToLink();
  ZERuv.shared.startup();
  startSummaryAttentionPolling();
  Zoz.shared.init();
  const onDrawn = preloadFirstScreen(letOthersBegin);
  renderPage(<App onDrawn={onDrawn} />);
}

function configureClient(): void {
  const { apiClient, config, loginInfo } = ZERuv;
  // A browser, too, calls the service at its own origin.
  apiClient.config.apiURL = resolveApiURL({ isDesktop: true, isDev: false, rawApiURL: serviceAddress() });
  // Callbacks rather than values: the login is loaded after this, and token and space may change
  // while the page runs.
  apiClient.config.tokenCallback = () => loginInfo.token;
  Zoz.shared.setTokenProvider(() => loginInfo.token);
  apiClient.config.spaceIdCallback = () => ZERuv.shared.currentSpaceId;
  // A build without a version keeps the configured one.
  config.appVersion = import.meta.env.BUILD_VERSION ?? config.appVersion;
  config.appName = '穗澜';
}

function configureAttachments(): void {
  const { apiClient, loginInfo } = ZERuv;
  configureHtmlAttachmentRuntime(
    () => {
      const stored = storedAttachmentSession(loginInfo.getSID(), ZERuv.shared.currentSpaceId, apiClient.config.apiURL);
      // The stored session must match both user and token of the present login. After a change of
      // either, the attachment runtime gets none.
      return stored?.uid === loginInfo.uid && stored.token === loginInfo.token ? stored : undefined;
    },
    (listener) => subscribeBus('vz:auth-state-changed', listener),
  );
}

function startTexts(): void {
  i18n.registerNamespace('app', appTexts);
  i18n.init();
  // The subscription handles later changes, so the locale at the start is copied here.
  ZERuv.config.locale = i18n.getLocale();
  i18n.subscribe((locale) => {
    ZERuv.config.locale = locale;
    // Runs after the locale is set, so that menus and listeners that draw again find the new one.
    ZERuv.menus.refresh();
    ZERuv.shared.notifyListener();
  });
}
