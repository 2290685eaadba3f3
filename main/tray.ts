/*
 * Keeps the tray in line with the desktop settings and, on macOS, shows the main window's unread
 * count beside the icon. Settings changes and count messages both end in `updateTray`, which
 * removes the tray at once or schedules a single `draw`. The tray, the count and the pending draw
 * are shared by the inner functions, and the count outlives a removed tray.
 */
import { join } from 'node:path';
import type { Tray, TrayImage } from '@platform/types';
import { IPC_CONVERSATION_UNREAD_COUNT } from '@shared/channels';
import { trayMenu } from './menus';
import type { CurrentSettings } from './settings/desktopSettings';
import type { Shell } from './shell';
import { bringToFront } from './windows/bringToFront';

export interface ShellTray {
  /** Creates, refreshes or removes the tray, as the settings say. */
  updateTray(): void;
  /**
   * False until the deferred draw has run, even if the settings ask for a tray, and still false if
   * creating it failed.
   */
  exists(): boolean;
}

function trayImage({ platform, pageFolder }: Shell): TrayImage {
  if (platform.system !== 'macos') return { path: join(pageFolder, 'icons', '128x128.png') };
  // One picture at three sizes: 22, 44 and 66 for the scales 1, 2 and 3.
  return {
    path: join(pageFolder, 'icons', '1024x1024.png'),
    representations: [1, 2, 3].map((scale) => ({ scale, size: 22 * scale })),
  };
}

/**
 * The page may send anything. Objects and null give 0 without a conversion, which would read `[5]`
 * as 5; NaN and infinite values give 0 too.
 */
function toUnreadCount(value: unknown): number {
  const count = typeof value === 'object' ? 0 : Number(value);
  return Number.isFinite(count) ? Math.max(0, Math.floor(count)) : 0;
}

export function setUpTray(shell: Shell, settings: CurrentSettings): ShellTray {
  const { platform, channels, lifecycle, config } = shell;
  const isMac = platform.system === 'macos';
  const trayIcon = trayImage(shell);
  let tray: Tray | undefined;
  let currentUnreadCount = 0;
  let pendingDraw: NodeJS.Immediate | undefined;

  function create(): Tray {
    const created = platform.desktop.createTray(trayIcon);
    const menu = trayMenu(shell);
    if (isMac) created.on('secondaryClick', () => created.popUpMenu(menu));
    else created.setMenu(menu);
    created.setTooltip(config.name);
    // The main window is looked up at the click, so a later one is found as well.
    created.on('primaryClick', () => bringToFront(lifecycle.mainWindow));
    return created;
  }

  // Runs from `setImmediate`, where no caller could catch an error. If `create` throws, `tray`
  // stays undefined and the next draw tries again.
  function draw(): void {
    try {
      tray ??= create();
      tray.setImage(trayIcon);
      if (isMac) tray.setTitle(currentUnreadCount > 0 ? ` ${currentUnreadCount}` : '');
    } catch (error) {
      console.error('==updateTray==', error);
    }
  }

  function remove(): void {
    // A draw still waiting would bring the tray back right after its removal.
    clearImmediate(pendingDraw);
    tray?.destroy();
    tray = undefined;
  }

  function updateTray(): void {
    if (platform.system === 'linux') return;
    if (!settings.current().showOnTray) {
      remove();
      return;
    }
    // Deferred, so that the updates of one turn are drawn once.
    clearImmediate(pendingDraw);
    pendingDraw = setImmediate(draw);
  }

  // The tray is global, and an extra window starts with an empty conversation list.
  channels.on(IPC_CONVERSATION_UNREAD_COUNT, (window, count) => {
    if (window !== lifecycle.mainWindow) return;
    // Without a count the last one stays, and the tray is merely drawn again.
    if (count !== undefined) currentUnreadCount = toUnreadCount(count);
    updateTray();
  });
  platform.app.on('beforeQuit', remove);

  return { updateTray, exists: () => tray !== undefined };
}
