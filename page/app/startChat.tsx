import { Zoz } from '@/framework/analytics/zoz';
import { subscribeBus } from '@/framework/app/bus';
import { ZERuv } from '@/framework/app/ZERuv';
import { replaceWithShellDocument } from '@/framework/desktop/shellDocument';
import { recoverStorages } from '@/framework/durable/durableStorage';
import { holdFetchingAhead } from '@/framework/late/lateCode';
import { refuseEmptyStyles } from '@/framework/late/refuseEmptyStyles';
import { guardPageEnd } from '@/framework/leaving/guardPageEnd';
import { resolveApiURL } from '@/framework/rest/resolveApiUrl';
import { safeLocalStorage } from '@/framework/session/safeStorage';
import { forgetStoredSessions, hasEnded, keepToService, listStoredSessions } from '@/framework/session/sessionScope';
import { i18n } from '@/framework/text/i18n';
import { configureHtmlAttachmentRuntime, storedAttachmentSession } from '@/preview/html/runtime/session';
import { startSummaryAttentionPolling } from '@/summary/attention/startAttention';
import { App } from './gate/App';
import { preloadFirstScreen } from './gate/lateScreens';
import { takeUpRenewedLogin } from './gate/standaloneSession';
import { keepWayBackToLink } from './gate/wayBack';
import { modules } from './modules';
import { renderPage } from './renderPage';
import { serviceAddress } from './serviceAddress';
import { appTexts } from './texts/appTexts';

/** Starts the chat application. Every step relies on the ones before it. */
export function startChat(): void {
  configureClient();
  keepToService(ZERuv.apiClient.config.apiURL);
  ZERuv.loginInfo.load();
  takeUpRenewedLogin();
  void endReturnedLogins(isFromHistory());
  // A browser may keep the page alive and only show it again.
  window.addEventListener('pageshow', ({ persisted }) => persisted && void endReturnedLogins(true));
  configureAttachments();
  startTexts();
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
  apiClient.config.tokenCallback = () => loginInfo.token;
  Zoz.shared.setTokenProvider(() => loginInfo.token);
  apiClient.config.spaceIdCallback = () => ZERuv.shared.currentSpaceId;
  config.appVersion = import.meta.env.BUILD_VERSION ?? config.appVersion;
  config.appName = '穗澜';
}

/** A tab that was put away to save memory comes back in the same way, but goes on as after a reload. */
function isFromHistory(): boolean {
  const [navigation] = performance.getEntriesByType('navigation') as PerformanceNavigationTiming[];
  return navigation?.type === 'back_forward' && !Reflect.get(document, 'wasDiscarded');
}

/**
 * A browser that was killed may have kept a login that had ended, and a page from a tab's history gets back what the tab
 * had stored. The main window waits for the same recovery, so nothing of it shows.
 */
async function endReturnedLogins(includesOwn: boolean): Promise<void> {
  // The user has come back to a page that only waited for the next one.
  if (ZERuv.shared.isLoggingOut) {
    // They may have left before the logout got that far.
    if (ZERuv.shared.isLogined()) void ZERuv.shared.clearLocalLoginState();
    return replaceWithShellDocument();
  }
  const found = listStoredSessions(safeLocalStorage).map(({ token }) => token);
  const { token } = ZERuv.loginInfo;
  if (includesOwn && token) found.push(token);
  // A sign-in that follows at once has to find the database open.
  const recovered = recoverStorages();
  if (found.length === 0) return;
  await recovered;
  const returned = found.filter(hasEnded);
  forgetStoredSessions(({ token }) => returned.includes(token));
  if (!returned.includes(ZERuv.loginInfo.token ?? '')) return;
  void ZERuv.shared.clearLocalLoginState();
  replaceWithShellDocument();
}

function configureAttachments(): void {
  const { apiClient, loginInfo } = ZERuv;
  configureHtmlAttachmentRuntime(
    () => {
      const stored = storedAttachmentSession(loginInfo.getSID(), ZERuv.shared.currentSpaceId, apiClient.config.apiURL);
      return stored?.uid === loginInfo.uid && stored.token === loginInfo.token ? stored : undefined;
    },
    (listener) => subscribeBus('vz:auth-state-changed', listener),
  );
}

function startTexts(): void {
  i18n.registerNamespace('app', appTexts);
  i18n.init();
  ZERuv.config.locale = i18n.getLocale();
  i18n.subscribe((locale) => {
    ZERuv.config.locale = locale;
    ZERuv.menus.refresh();
    ZERuv.shared.notifyListener();
  });
}
