import { ZERuv } from '../app/ZERuv';
import { replaceImRuntime } from '../im/currentImRuntime';
import { IM_DEVICE_FLAG_WEB } from '../session/deviceFlag';
import { safeLocalStorage, safeSessionStorage } from '../session/safeStorage';
import { setSessionSid } from '../session/sessionScope';
import { setPageAddress } from './testWindow';

const INSTALLED_SLOTS = [
  'conversationProvider',
  'emojiService',
  'typingManager',
  'prohibitwordsService',
  'currentMenuId',
  'switchToMenuById',
  'enterSpace',
  'searchChatCandidates',
  'openSummaryDetail',
  'openSummarySharePreview',
  'openSummaryShareDetail',
  'saveMessageToDrive',
  'saveMessageToDriveAt',
  'checkDriveTransferred',
  'getDriveTransferred',
  'openDriveFile',
] as const;

/**
 * Stands in for a page load at the address: the application is built anew and only the storages remain. The IM
 * client, `ZERuv.shared` and the non-readonly members of `ZERuv` are new objects afterwards.
 */
export function reloadApp(address?: string): void {
  const { apiClient, loginInfo, mittBus, endpointManager, menus, route } = ZERuv;
  ZERuv.shared.stop();
  mittBus.all.clear();
  endpointManager.clear();
  menus.setRefresh = undefined;
  route.currentPath = '/';
  for (const slot of INSTALLED_SLOTS) ZERuv[slot] = undefined;

  apiClient.config.apiURL = '';
  apiClient.config.tokenCallback = undefined;
  apiClient.config.spaceIdCallback = undefined;
  apiClient.logoutCallback = undefined;
  replaceImRuntime();

  const stored = [safeLocalStorage, safeSessionStorage].flatMap((storage) =>
    storage.keys().map((key) => ({ storage, key, value: storage.getItem(key) ?? '' })),
  );
  loginInfo.logout();
  forgetStorage();
  for (const { storage, key, value } of stored) storage.setItem(key, value);

  if (address) setPageAddress(address);
  ZERuv.assemble();
}

/** Leaves nothing of a test behind: `afterEach(() => resetApp())`. Works with and without a document. */
export function resetApp(): void {
  reloadApp('http://localhost:3000/');
  forgetStorage();
  for (const attribute of ['theme-mode', 'data-theme']) globalThis.document?.body.removeAttribute(attribute);
}

function forgetStorage(): void {
  for (const storage of [safeLocalStorage, safeSessionStorage]) {
    for (const key of storage.keys()) storage.removeItem(key);
  }
  setSessionSid('');
}

/** Wires the REST client as the page's entry does. `apiURL` ends in "/v1/". */
export function connectApp(apiURL: string): void {
  const { apiClient, loginInfo } = ZERuv;
  apiClient.config.apiURL = apiURL;
  apiClient.config.tokenCallback = () => loginInfo.token;
  apiClient.config.spaceIdCallback = () => ZERuv.shared.currentSpaceId;
  apiClient.logoutCallback = () => void ZERuv.shared.logout();
}

export interface TestSession {
  uid: string;
  token: string;
  name?: string;
  deviceFlag?: number;
  loginProvider?: string;
  spaceId?: string;
}

/** Fills and saves the login session as a sign-in does, without calling the on-login listeners. */
export function signInApp(session: TestSession): void {
  const { loginInfo } = ZERuv;
  loginInfo.uid = session.uid;
  loginInfo.token = session.token;
  loginInfo.name = session.name ?? '';
  loginInfo.deviceFlag = session.deviceFlag ?? IM_DEVICE_FLAG_WEB;
  loginInfo.loginProvider = session.loginProvider ?? 'local';
  loginInfo.saveSignIn();
  if (session.spaceId) ZERuv.shared.currentSpaceId = session.spaceId;
}
