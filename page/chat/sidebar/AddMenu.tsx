/*
 * Draws the header's add button with the menu entries that features have registered, and puts the
 * one for a new category first when `onCreateCategory` is given.
 */
import { FolderPlus, SquarePen } from 'lucide-react';
import type { ReactNode } from 'react';
import { ZERuv } from '@/framework/app/ZERuv';
import { MenuItem } from '@/framework/controls/Menu';
import { MenuButton } from '@/framework/controls/MenuButton';
import { useI18n } from '@/framework/text/I18nProvider';

/** What a feature registers with `chatMenusRegister`. */
export interface ChatMenuEntry {
  /**
   * Without it the title serves as the React key, so entries that have no key need different
   * titles.
   */
  key?: string;
  title: string;
  icon?: ReactNode;
  onClick?(): void;
}

/**
 * The entry registered under this key carries the `data-track` mark `channel_create_started`; the
 * others carry none.
 */
export const START_GROUP = 'start-group';

/** The header's button for new things. With nothing to offer there is none. */
export function AddMenu({ onCreateCategory }: { onCreateCategory?(): void }) {
  const { t } = useI18n();
  const entries = ZERuv.shared.chatMenus<ChatMenuEntry>();
  if (onCreateCategory) {
    entries.unshift({ title: t('base.chatPage.createCategory'), icon: <FolderPlus />, onClick: onCreateCategory });
  }
  if (entries.length === 0) return null;

  return (
    <MenuButton icon={<SquarePen />} label={t('base.chatPage.add')} data-testid="chat-add-entry">
      {entries.map(({ key, title, icon, onClick }) => (
        <MenuItem
          key={key ?? title}
          icon={icon}
          data-track={key === START_GROUP ? 'channel_create_started' : undefined}
          onClick={() => onClick?.()}
        >
          {title}
        </MenuItem>
      ))}
    </MenuButton>
  );
}
