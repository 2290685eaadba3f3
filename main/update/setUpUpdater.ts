import { join } from 'node:path';
import type { PlatformWindow } from '@platform/types';
import { IPC_UPDATE_CANCEL_DOWNLOAD, IPC_UPDATE_CHECK, IPC_UPDATE_DOWNLOAD, type SendChannel } from '@shared/channels';
import { sendToPage } from '../pageChannels';
import type { Shell } from '../shell';
import { isRecord } from '../values';
import { UpdateFlow, type UpdateOutlet } from './updateFlow';
import type { UpdaterConfig, UpdaterHost } from './updaterHost';

type UpdaterShell = Pick<Shell, 'platform' | 'channels' | 'userData'> & { config: UpdaterConfig };

type Quitting = Pick<UpdateOutlet, 'acceptsLoss' | 'quitApp'>;

export interface Updater {
  /**
   * Binds the updater to a new main window and starts the housekeeping; checks start only when the page asks.
   * `quitApp` must quit for good, since an installation takes effect only then.
   */
  checkUpdate(window: PlatformWindow, options: Quitting): void;
}

/** Lets the main window's page, and no other, check for updates, install them and hear how it goes. */
export function setUpUpdater(shell: UpdaterShell): Updater {
  let bound: ({ window: PlatformWindow } & Quitting) | undefined;

  const flow = new UpdateFlow(createHost(shell), {
    send: (channel, payload) => bound && sendToPage(bound.window, channel, payload),
    acceptsLoss: async () => bound?.acceptsLoss() ?? true,
    quitApp: () => bound?.quitApp(),
  });

  function onMainPageMessage(channel: SendChannel, listener: (value: unknown) => void): void {
    shell.channels.on(channel, (window, value) => {
      if (window === bound?.window) listener(value);
    });
  }

  onMainPageMessage(IPC_UPDATE_CHECK, (check) => flow.check({ silent: isRecord(check) && Boolean(check.silent) }));
  onMainPageMessage(IPC_UPDATE_DOWNLOAD, () => flow.downloadAndInstall());
  onMainPageMessage(IPC_UPDATE_CANCEL_DOWNLOAD, () => flow.cancelDownload());

  return {
    checkUpdate(window, options) {
      bound = { window, ...options };
      flow.startHousekeeping();
    },
  };
}

function createHost({ platform: { system, app, desktop }, config, userData }: UpdaterShell): UpdaterHost {
  return {
    config,
    system,
    arch: process.arch,
    version: app.version,
    execPath: process.execPath,
    env: process.env,
    updateFolder: join(userData, 'updates'),
    log: console,
    async openPackage(path) {
      const failure = await desktop.openFile(path);
      if (failure) throw new Error(failure);
    },
    relaunchFrom: (path) => app.restartAfterExit(path),
  };
}
