import { ConnectStatus } from '@/imClient/connectManager';
import { registerImConnectStatusListener } from '@/imClient/connectStatusListener';
import type { ImClient } from '@/imClient/ImClient';
import { storedThemeMode, type VZConfig } from '../config/VZConfig';
import type { VZRemoteConfig } from '../config/VZRemoteConfig';
import { isDesktopPowered } from '../desktop/desktopBridge';
import { currentImRuntime } from '../im/currentImRuntime';
import { loadLater } from '../im/loadUntilDone';
import type { DataSource } from '../registry/dataSource';
import type { EndpointCommon } from '../registry/endpointCommon';
import type { APIClient } from '../rest/apiClient';
import { apiPath } from '../rest/apiPath';
import { ApiFailure } from '../rest/normalizeApiError';
import {
  clearDeviceFlagMigration,
  getExpectedImDeviceFlag,
  hasDeviceFlagMigration,
  hasImDeviceFlagMismatch,
  markDeviceFlagMigration,
} from '../session/deviceFlag';
import type { LoginInfo } from '../session/loginInfo';
import type { Bus } from './bus';
import { getBrandsFromUserAgent, getDeviceIdFromStorage, getOSAndVersion } from './deviceIdentity';
import type { ImConnectAddressManager } from './imConnectAddressManager';

export interface StartupOptions {
  /** False when the caller has filled the login session itself. */
  loadLoginInfo?: boolean;
  isPC?: boolean;
}

interface Application {
  isPC: boolean;
  deviceId: string;
  deviceName: string;
  deviceModel: string;
  readonly currentSpaceId: string;
  readonly imConnectAddressManager: ImConnectAddressManager;
  clearLocalLoginState(): Promise<void>;
  logout(): Promise<void>;
  setupRemoteConfigForegroundRefresh(): void;
}

interface Services {
  readonly loginInfo: LoginInfo;
  readonly apiClient: APIClient;
  readonly config: VZConfig;
  readonly remoteConfig: VZRemoteConfig;
  readonly endpoints: EndpointCommon;
  readonly dataSource: DataSource;
  readonly mittBus: Bus;
  readonly typingManager?: { resetAll(): void };
  readonly prohibitwordsService?: { sync(): unknown };
}

/** The road from a loaded page to a connected session. */
export class Startup {
  readonly #app: Application;
  readonly #services: Services;
  /** A re-login for the right device flag is under way. It is forced once, so that it can never loop. */
  #reloggingIn = false;
  #mainStarted = false;

  constructor(app: Application, services: Services) {
    this.#app = app;
    this.#services = services;
  }

  /** Synchronous: when it returns, the page can be drawn. */
  run({ loadLoginInfo = true, isPC }: StartupOptions = {}): void {
    const app = this.#app;
    const { loginInfo, config, remoteConfig, endpoints } = this.#services;
    const im = currentImRuntime();

    if (loadLoginInfo) loginInfo.load();

    app.isPC = isPC ?? (app.isPC || isDesktopPowered());
    im.config.deviceFlag = getExpectedImDeviceFlag(app.isPC);
    this.#checkStoredDeviceFlag();

    app.deviceId = getDeviceIdFromStorage();
    app.deviceName = getOSAndVersion();
    app.deviceModel = getBrandsFromUserAgent();
    config.themeMode = storedThemeMode();

    im.config.provider.connectAddrCallback = app.imConnectAddressManager.connectAddrCallback;
    // The root gate mounts later, so this runs before its redirect.
    endpoints.addOnLogin(() => {
      clearDeviceFlagMigration(loginInfo.getSID());
      this.#reloggingIn = false;
      this.#enterSession();
    });
    if (loginInfo.isLogined()) this.#enterSession();

    registerImConnectStatusListener(im, {
      logout: () => void app.logout(),
      resetTyping: () => this.#services.typingManager?.resetAll(),
      rotateConnectAddress: () => app.imConnectAddressManager.rotateAfterDisconnect(),
    });
    void remoteConfig.startRequestConfig();
    app.setupRemoteConfigForegroundRefresh();
    this.#catchUpAfterOutages(im);
  }

  /**
   * The service repeats nothing that it announced meanwhile, and what was opened then has failed to load. What waits for
   * a retry doesn't sit out its pause, which grows to half a minute, or to no further try.
   */
  #catchUpAfterOutages(im: ImClient): void {
    const { loginInfo, mittBus, remoteConfig } = this.#services;
    globalThis.window?.addEventListener('online', () => {
      if (!this.#mainStarted || !loginInfo.isLogined()) return;
      this.connectIM();
      // Unlike requests, the connection outlives a short outage.
      if (im.connectManager.status === ConnectStatus.connected) mittBus.emit('vz:outdated');
    });
    let wasLost = false;
    im.connectManager.addConnectStatusListener((status) => {
      if (status === ConnectStatus.disconnected) wasLost = true;
      if (status !== ConnectStatus.connected) return;
      if (wasLost) mittBus.emit('vz:outdated');
      wasLost = false;
      // Until its first failure the request of the start is still on its way.
      if (remoteConfig.requestSuccess || remoteConfig.retryCount === 0) return;
      remoteConfig.requestConfig().catch((error) => console.warn('[VZRemoteConfig] requestConfig failed', error));
    });
  }

  /** The work after a login. It may run again in one page, and nobody waits for it. */
  startMain(): void {
    this.connectIM();
    // A forced re-login has ended the session.
    if (!this.#services.loginInfo.isLogined()) return;
    this.#mainStarted = true;
    this.syncContacts();
    void loadLater('prohibited-words sync', () => this.#services.prohibitwordsService?.sync(), this.#sameSession());
    void loadLater('device record', () => this.#syncClientMsgDeviceId(), this.#sameSession());
  }

  /** Waits for both the post-login work and a space: entering a space discards the contacts that were asked before. */
  syncContacts(): void {
    const { loginInfo, dataSource } = this.#services;
    if (!this.#mainStarted || !this.#app.currentSpaceId || !loginInfo.isLogined()) return;
    const spaceId = this.#app.currentSpaceId;
    const isSameSession = this.#sameSession();
    const isWanted = () => isSameSession() && this.#app.currentSpaceId === spaceId;
    void loadLater('contacts sync', () => dataSource.contactsSync(), isWanted);
  }

  connectIM(): void {
    const { loginInfo } = this.#services;
    if (this.#needsRelogin()) {
      console.error(`[im] refusing to connect with mismatched device flag (${this.#flags()}); forcing re-login`);
      this.#beginRelogin();
      void this.#app.logout();
      return;
    }
    const im = currentImRuntime();
    im.config.uid = loginInfo.uid;
    im.config.token = loginInfo.token ?? '';
    im.connect();
  }

  #sameSession(): () => boolean {
    const { loginInfo } = this.#services;
    const { token } = loginInfo;
    return () => loginInfo.token === token;
  }

  #enterSession(): void {
    this.#services.mittBus.emit('vz:auth-state-changed');
    this.startMain();
  }

  #checkStoredDeviceFlag(): void {
    const { loginInfo } = this.#services;
    const sid = loginInfo.getSID();
    if (this.#needsRelogin()) {
      const phase = hasDeviceFlagMigration(sid) ? 'cleaning up an interrupted' : 'starting';
      console.warn(`[im] device flag mismatch detected at startup (${this.#flags()}); ${phase} one-shot re-login`);
      this.#beginRelogin();
      void this.#app.clearLocalLoginState();
    } else if (loginInfo.isLogined() && !this.#hasMismatch()) {
      clearDeviceFlagMigration(sid);
    }
  }

  #hasMismatch(): boolean {
    const { loginInfo } = this.#services;
    return hasImDeviceFlagMismatch(
      loginInfo.isLogined(),
      loginInfo.deviceFlag,
      getExpectedImDeviceFlag(this.#app.isPC),
    );
  }

  /** A browser connects with any session. */
  #needsRelogin(): boolean {
    return this.#app.isPC && !this.#reloggingIn && this.#hasMismatch();
  }

  #beginRelogin(): void {
    this.#reloggingIn = true;
    markDeviceFlagMigration(this.#services.loginInfo.getSID());
  }

  #flags(): string {
    return `stored=${this.#services.loginInfo.deviceFlag}, expected=${getExpectedImDeviceFlag(this.#app.isPC)}`;
  }

  async #syncClientMsgDeviceId(): Promise<void> {
    const { deviceId } = this.#app;
    const { config } = currentImRuntime();
    try {
      const path = apiPath`/user/devices/${deviceId}`;
      const device = await this.#services.apiClient.get<{ id?: number | string } | undefined>(path);
      if (device?.id) config.clientMsgDeviceId = device.id;
    } catch (error) {
      const { status, code }: Partial<ApiFailure> = error instanceof ApiFailure ? error : {};
      const reason = status === 400 ? ' (device not found)' : '';
      console.warn(`[startMain] fetch device record failed${reason}`, { deviceId, status, code });
    }
  }
}
