import { safeLocalStorage } from '@/framework/session/safeStorage';

export type SidebarTab = 'follow' | 'recent';

const STORAGE_KEY = 'vz_sidebar_active_tab';

/** Earlier versions had the tabs "group" and "dm". */
export function toSidebarTab(name: string | null): SidebarTab | undefined {
  if (name === 'follow' || name === 'group') return 'follow';
  return name === 'recent' || name === 'dm' ? 'recent' : undefined;
}

export function getSavedTab(): SidebarTab {
  return toSidebarTab(safeLocalStorage.getItem(STORAGE_KEY)) ?? 'follow';
}

export function saveTab(tab: SidebarTab): void {
  safeLocalStorage.setItem(STORAGE_KEY, tab);
}
