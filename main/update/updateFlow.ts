import {
  IPC_UPDATE_AVAILABLE,
  IPC_UPDATE_DOWNLOAD_PROGRESS,
  IPC_UPDATE_DOWNLOADED,
  IPC_UPDATE_ERROR,
  IPC_UPDATE_NOT_AVAILABLE,
  type ReceiveChannel,
} from '@shared/channels';
import type {
  EventPayload,
  UpdateAvailableEvent,
  UpdateDownloadProgress,
  UpdateErrorCode,
  UpdateErrorEvent,
} from '@shared/desktopRecords';
import { downloadUpdatePackage } from './downloadPackage';
import { macInstallFiles, readMacInstallError } from './macInstallResult';
import { openDownloadedUpdatePackage } from './openPackage';
import { requestUpdateInfo } from './requestUpdateInfo';
import { removeStaleArtifacts } from './staleArtifacts';
import { DesktopUpdateError, getUpdateErrorPayload } from './updateError';
import { discard } from './updateFiles';
import type { UpdateInfo } from './updatePayload';
import type { UpdaterHost } from './updaterHost';

/** Where the flow's results go. */
export interface UpdateOutlet {
  send<C extends ReceiveChannel>(channel: C, payload: EventPayload<C>): void;
  /** Whether the user agrees to lose what is unfinished in the windows. */
  acceptsLoss(): Promise<boolean>;
  quitApp(): void;
}

/** From the start of a download to the end of its installation. */
interface Installation {
  update: UpdateInfo;
  canceller: AbortController;
  progress: UpdateDownloadProgress;
  /** Present once the package has been verified. */
  filePath?: string;
}

/** Check, download and installation, each on the page's request. No operation rejects: a failure becomes an event. */
export class UpdateFlow {
  readonly #host: UpdaterHost;
  readonly #outlet: UpdateOutlet;
  /** What the last check found. It outlives a failed installation, so that the page can try again. */
  #pendingUpdateInfo: UpdateInfo | undefined;
  #updateCheckSeq = 0;
  #installation: Installation | undefined;
  #pendingMacInstallError: Promise<UpdateErrorEvent | undefined> | undefined;

  constructor(host: UpdaterHost, outlet: UpdateOutlet) {
    this.#host = host;
    this.#outlet = outlet;
  }

  /** Picks up what earlier updates left behind. */
  startHousekeeping(): void {
    if (this.#host.system === 'macos') this.#pendingMacInstallError = readMacInstallError(this.#host.updateFolder);
    // A running installation needs its files.
    if (!this.#installation) void removeStaleArtifacts(this.#host);
  }

  /** A silent check is one that the user didn't ask for: it speaks only of an update or of a failed installation. */
  async check({ silent }: { silent: boolean }): Promise<void> {
    await this.#flushPendingMacInstallResult();
    const { config, log } = this.#host;
    if (this.#installation) {
      if (!silent) this.#sendUpdateError('Update download is already in progress', 'download-in-progress');
      this.#retell(this.#installation);
      return;
    }
    if (!config.updaterApiUrl) {
      log.info('[updater] updater API URL is not configured; skipping update check');
      if (!silent) this.#sendUpdateError('Updater API URL is not configured', 'updater-api-not-configured');
      return;
    }

    const thisCheck = ++this.#updateCheckSeq;
    const stillCounts = () => thisCheck === this.#updateCheckSeq && !this.#installation;
    try {
      const update = await requestUpdateInfo(config.updaterApiUrl, this.#host);
      if (!stillCounts()) return;
      this.#pendingUpdateInfo = update;
      if (update) this.#outlet.send(IPC_UPDATE_AVAILABLE, describeUpdate(update));
      else if (!silent) this.#outlet.send(IPC_UPDATE_NOT_AVAILABLE, {});
    } catch (error) {
      log.info('[updater] check failed:', error);
      if (stillCounts() && !silent) this.#outlet.send(IPC_UPDATE_ERROR, getUpdateErrorPayload(error, 'check-failed'));
    }
  }

  async downloadAndInstall(): Promise<void> {
    if (this.#installation) return;
    const update = this.#pendingUpdateInfo;
    if (!update) return this.#sendUpdateError('No pending update download URL', 'no-pending-update');

    const installation: Installation = { update, canceller: new AbortController(), progress: 0 };
    this.#installation = installation;
    try {
      const filePath = await downloadUpdatePackage(update, this.#host, {
        cancel: installation.canceller.signal,
        onProgress: (progress) => {
          installation.progress = progress;
          this.#outlet.send(IPC_UPDATE_DOWNLOAD_PROGRESS, progress);
        },
      });
      installation.filePath = filePath;
      this.#outlet.send(IPC_UPDATE_DOWNLOADED, { ...describeUpdate(update), filePath });
      // Much can have been begun during the download, and an installation ends the program.
      if (!(await this.#outlet.acceptsLoss())) {
        throw new DesktopUpdateError('Update installation cancelled', 'download-cancelled');
      }
      await openDownloadedUpdatePackage(update, filePath, this.#host);
      this.#outlet.quitApp();
    } catch (error) {
      this.#host.log.info('[updater] update failed:', error);
      this.#outlet.send(IPC_UPDATE_ERROR, getUpdateErrorPayload(error, 'update-failed'));
    } finally {
      this.#installation = undefined;
    }
  }

  cancelDownload(): void {
    this.#installation?.canceller.abort(new DesktopUpdateError('Update download cancelled', 'download-cancelled'));
  }

  /** A page that was loaded in the middle knows neither of the update nor whether it is forced. */
  #retell({ update, progress, filePath }: Installation): void {
    if (filePath) {
      this.#outlet.send(IPC_UPDATE_DOWNLOADED, { ...describeUpdate(update), filePath });
      return;
    }
    this.#outlet.send(IPC_UPDATE_AVAILABLE, describeUpdate(update));
    this.#outlet.send(IPC_UPDATE_DOWNLOAD_PROGRESS, progress);
  }

  async #flushPendingMacInstallResult(): Promise<void> {
    const reading = this.#pendingMacInstallError;
    const failure = await reading;
    // Another check that waited for the same reading may have reported it already.
    if (!failure || reading !== this.#pendingMacInstallError) return;
    this.#pendingMacInstallError = undefined;
    this.#outlet.send(IPC_UPDATE_ERROR, failure);
    void discard(macInstallFiles(this.#host.updateFolder).resultFile);
  }

  #sendUpdateError(message: string, code: UpdateErrorCode): void {
    this.#outlet.send(IPC_UPDATE_ERROR, { message, code });
  }
}

function describeUpdate({ version, notes, pub_date, url, forceUpdate }: UpdateInfo): UpdateAvailableEvent {
  return { version, releaseNotes: notes, releaseDate: pub_date, url, forceUpdate };
}
