/*
 * Describes the application menu and the tray menu as data for the platform. Some items only name
 * a role, others carry an action of the shell. Actions look up their window when they are chosen,
 * because a menu can outlive the window that was there when it was built. Both menus quit through
 * the lifecycle, which first asks about content that would be lost.
 */
import type { MenuItem, PlatformWindow } from '@platform/types';
import { IPC_SHOW_CONVERSATIONS } from '@shared/channels';
import { sendToPage } from './pageChannels';
import type { Shell } from './shell';

interface WindowActions {
  createNewWindow(): void;
  reloadShell(window: PlatformWindow, ignoreCache: boolean): void;
}

function quitItem({ lifecycle }: Shell): MenuItem {
  return { label: '退出', accelerator: 'Command+Q', action: lifecycle.quitFromMenu };
}

/**
 * The lifecycle reports a destroyed window as absent, so choosing the item then does nothing
 * instead of calling into a dead window.
 */
function withMainWindow({ lifecycle }: Shell, action: (window: PlatformWindow) => void): () => void {
  return () => {
    if (lifecycle.mainWindow) action(lifecycle.mainWindow);
  };
}

export function mainMenu(shell: Shell, { createNewWindow, reloadShell }: WindowActions): MenuItem[] {
  const toggleFullScreen = withMainWindow(shell, (window) => {
    // Outside a quit, closing the main window merely hides it, so it has to be shown before the
    // change can be seen.
    window.show();
    window.setFullScreen(!window.isFullScreen());
  });
  const showConversations = withMainWindow(shell, (window) => {
    window.show();
    sendToPage(window, IPC_SHOW_CONVERSATIONS, undefined);
  });
  // Called while the menu is built, to fix the flag; the function it returns runs on each choice
  // and takes whichever window has the focus, not just the main one.
  const reloadFocused = (ignoreCache: boolean) => () => {
    const window = shell.platform.windows.focused();
    if (window) reloadShell(window, ignoreCache);
  };
  const developerTools: MenuItem[] = shell.isDevelopment
    ? [{ label: '切换开发者工具', role: 'toggleDeveloperTools' }]
    : [];

  return [
    { label: '穗澜', submenu: [{ label: '关于穗澜' }, 'separator', quitItem(shell)] },
    {
      label: '编辑',
      submenu: [
        { label: '撤销', role: 'undo' },
        { label: '重做', role: 'redo' },
        'separator',
        { label: '剪切', role: 'cut' },
        { label: '复制', role: 'copy' },
        { label: '粘贴', role: 'paste' },
        { label: '粘贴并匹配样式', role: 'pasteAndMatchStyle' },
        { label: '删除', role: 'delete' },
        { label: '全选', role: 'selectAll' },
      ],
    },
    {
      label: '显示',
      submenu: [
        { label: '全屏', accelerator: 'Shift+Cmd+F', action: toggleFullScreen },
        { label: '切换会话', accelerator: 'Shift+Cmd+M', action: showConversations },
        'separator',
        'separator',
        ...developerTools,
        { label: '切换全屏', role: 'toggleFullScreen' },
      ],
    },
    {
      label: '窗口',
      role: 'windowMenu',
      submenu: [
        { label: '新建窗口', accelerator: 'Command+N', action: createNewWindow },
        { label: '最小化', role: 'minimize' },
        { label: '关闭窗口', role: 'close' },
      ],
    },
    {
      label: '帮助',
      role: 'helpMenu',
      submenu: [
        'separator',
        { label: '刷新', accelerator: 'CmdOrCtrl+R', action: reloadFocused(false) },
        { label: '强制刷新', accelerator: 'CmdOrCtrl+Shift+R', action: reloadFocused(true) },
      ],
    },
  ];
}

export function trayMenu(shell: Shell): MenuItem[] {
  // Visibility is read at each choice, so one item works both ways without a new menu.
  const toggleWindow = withMainWindow(shell, (window) => (window.isVisible() ? window.hide() : window.show()));
  return [{ label: '显示窗口', action: toggleWindow }, 'separator', quitItem(shell)];
}
