/*
 * Holds the state behind the update dialog and feeds it from one of two sources, chosen at
 * mounting: the desktop shell's updater channels, or a version check of the page in a browser.
 * Shell events pass through #on, which first withdraws outdated failure notices; then a handler
 * merges its changes into the state through #set, which tells the listeners. The last version info
 * survives a merge that doesn't name it, and by it a failure decides whether to offer the update
 * again. Unmounting undoes what mounting has registered.
 */
import {
  IPC_UPDATE_AVAILABLE,
  IPC_UPDATE_DOWNLOAD_PROGRESS,
  IPC_UPDATE_DOWNLOADED,
  IPC_UPDATE_ERROR,
  IPC_UPDATE_NOT_AVAILABLE,
  type ReceiveChannel,
} from '@shared/channels';
import type {
  DesktopEventListener,
  EventPayload,
  UpdateAvailableEvent,
  UpdateDownloadProgress,
  UpdateErrorEvent,
} from '@shared/desktopRecords';
import { ZERuv } from '@/framework/app/ZERuv';
import { beginDeed } from '@/framework/controls/deed';
import { toast } from '@/framework/controls/toast';
import { getDesktopIpcBridge, isDesktopPowered, sendDesktopCheckUpdate } from '@/framework/desktop/desktopBridge';
import { startVersionCheck } from '@/framework/format/versionCheck';
import { safeLocalStorage } from '@/framework/session/safeStorage';
import { t } from '@/framework/text/i18n';
import { ProviderListener } from '@/framework/viewModel/providerListener';
import type { AppUpdateState, AppVersionInfo } from '@/settings/appUpdate';
import { reloadForNewVersion } from '@/settings/versionReload';
import { getDesktopUpdateErrorText } from './desktopUpdateTexts';

const UPDATE_FAILED = 'base.navRail.settingsPanel.updateError.updateFailed';
/** A check that tells of these goes on, and its next news says nothing against them. Here is what does. */
const OUTDATED_BY: Partial<Record<string, ReceiveChannel>> = {
  'download-in-progress': IPC_UPDATE_DOWNLOADED,
  'macos-install-failed': IPC_UPDATE_DOWNLOAD_PROGRESS,
};
const VERSION_READ_KEY_PREFIX = 'pelmark_last_read_version_';

/**
 * lastVersionInfo is absent, so merging this closes the dialog but keeps the version known so far.
 */
const IDLE: AppUpdateState = {
  showAppVersion: false,
  showAppUpdate: false,
  showAppUpdateOperation: false,
  appUpdateProgress: 0,
  appUpdateDownloadedBytes: 0,
};
const OFFERED: AppUpdateState = { ...IDLE, showAppVersion: true, showAppUpdateOperation: true };

/** Follows the shell's updater or, in a browser, the version of the page. */
export class UpdateVM extends ProviderListener {
  state = IDLE;
  /** A newer page exists, and the user hasn't dismissed it. */
  hasNewVersion = false;

  readonly #startVersionCheck: typeof startVersionCheck;
  #removals: (() => void)[] = [];

  constructor(versionCheck = startVersionCheck) {
    super();
    this.#startVersionCheck = versionCheck;
  }

  override didMount(): void {
    if (!isDesktopPowered()) {
      this.#removals.push(this.#startVersionCheck({ onNewVersion: this.#onNewPageVersion }));
      return;
    }
    this.#on(IPC_UPDATE_AVAILABLE, (info) => this.#set({ ...OFFERED, lastVersionInfo: versionInfoOf(info) }));
    // A page that was loaded during the download has not opened the dialog yet, and only there can it be cancelled.
    this.#on(IPC_UPDATE_DOWNLOAD_PROGRESS, (progress) =>
      this.#set({ showAppVersion: true, showAppUpdate: true, showAppUpdateOperation: false, ...progressOf(progress) }),
    );
    // The 100 has to follow the spread of IDLE, which would reset it to 0.
    this.#on(IPC_UPDATE_DOWNLOADED, (info) =>
      this.#set({ ...IDLE, appUpdateProgress: 100, lastVersionInfo: versionInfoOf(info) }),
    );
    this.#on(IPC_UPDATE_NOT_AVAILABLE, () => {
      // An update that was offered before has been withdrawn, and the next failure must not offer it again.
      this.#set({ ...IDLE, lastVersionInfo: undefined });
      toast.success(t('app.main.updateAlreadyLatest'));
    });
    this.#on(IPC_UPDATE_ERROR, (error) => this.#onError(error));
    // Sent last, so that the listeners are in place before the updater answers.
    sendDesktopCheckUpdate({ silent: true });
  }

  override didUnMount(): void {
    // splice empties the list while handing it over, so a second unmount runs nothing twice and a
    // new mount starts afresh.
    for (const remove of this.#removals.splice(0)) remove();
  }

  readonly setShowAppVersion = (showAppVersion: boolean): void => {
    if (!showAppVersion) this.markVersionRead();
    this.#set({ showAppVersion });
  };

  readonly markVersionRead = (): void => {
    const version = this.state.lastVersionInfo?.appVersion;
    if (!version) return;
    // Kept per user: without a uid the key is pelmark_last_read_version_default.
    safeLocalStorage.setItem(VERSION_READ_KEY_PREFIX + (ZERuv.loginInfo.uid || 'default'), version);
    this.hasNewVersion = false;
    this.notifyListener();
  };

  readonly #onNewPageVersion = (reloadWanted: boolean, appVersion: string): void => {
    // When no reload is wanted, or reloadForNewVersion declines one, the news is kept for display.
    // showAppVersion stays as it is, so the dialog doesn't open by itself.
    if (reloadWanted && reloadForNewVersion()) return;
    this.hasNewVersion = true;
    this.#set({ lastVersionInfo: { appVersion, updateDesc: '', forceUpdate: false } });
  };

  #onError(error: string | Partial<UpdateErrorEvent> | undefined): void {
    // The payload may be a bare message, a partial record or undefined; spreading undefined gives
    // an empty record.
    const { code, message }: Partial<UpdateErrorEvent> = typeof error === 'string' ? { message: error } : { ...error };
    // Object.hasOwn keeps inherited names such as constructor from passing as codes of the table.
    const about = code && Object.hasOwn(OUTDATED_BY, code) ? code : '';
    // Any other failure is the end of the download.
    if (!about) beginDeed(UPDATE_FAILED, 'download-in-progress');
    if (code === 'download-cancelled') {
      this.#set(IDLE);
      return;
    }
    // With 2.0.0 still remembered, a failed download goes back to the offer; a failed check with
    // no version known closes the dialog.
    this.#set(this.state.lastVersionInfo ? OFFERED : IDLE);
    const fallback = message || t('base.navRail.settingsCenter.value.updateCheckFailed');
    beginDeed(UPDATE_FAILED, about)(getDesktopUpdateErrorText(code ?? '', fallback));
  }

  #on<Channel extends ReceiveChannel>(channel: Channel, handle: (payload: EventPayload<Channel>) => void): void {
    const ipc = getDesktopIpcBridge();
    // The same function has to go to both on and removeListener, so that the removal matches the
    // registration.
    const listener: DesktopEventListener<Channel> = (_event, payload) => {
      // Whatever the updater says next is newer than its last failure.
      beginDeed(UPDATE_FAILED);
      // For example, a finished download withdraws the download-in-progress notice, while a
      // progress event leaves it standing.
      for (const [code, end] of Object.entries(OUTDATED_BY)) if (end === channel) beginDeed(UPDATE_FAILED, code);
      handle(payload);
    };
    ipc?.on(channel, listener);
    this.#removals.push(() => ipc?.removeListener(channel, listener));
  }

  #set(changes: Partial<AppUpdateState>): void {
    // A new object each time, so the shared IDLE and OFFERED are not altered here.
    this.state = { ...this.state, ...changes };
    this.notifyListener();
  }
}

function versionInfoOf({ version, releaseNotes = '', forceUpdate }: UpdateAvailableEvent): AppVersionInfo {
  return { appVersion: version, updateDesc: releaseNotes, forceUpdate: Boolean(forceUpdate) };
}

function progressOf(progress: UpdateDownloadProgress): Partial<AppUpdateState> {
  // A bare 42 becomes percent 42 with 0 bytes, and a record without a percent gets -1.
  const { percent = -1, downloadedBytes = 0 } = typeof progress === 'number' ? { percent: progress } : progress;
  return { appUpdateProgress: percent, appUpdateDownloadedBytes: downloadedBytes };
}
