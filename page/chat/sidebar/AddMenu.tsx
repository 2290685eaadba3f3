import { FolderPlus, SquarePen } from 'lucide-react';
import { type ReactNode, useRef, useState } from 'react';
import { ZERuv } from '@/framework/app/ZERuv';
import { IconButton } from '@/framework/controls/IconButton';
import { MenuItem } from '@/framework/controls/Menu';
import { NavFlyout } from '@/framework/controls/NavFlyout';
import { useI18n } from '@/framework/text/I18nProvider';

/** What a feature registers with `chatMenusRegister`. */
export interface ChatMenuEntry {
  key?: string;
  title: string;
  icon?: ReactNode;
  onClick?(): void;
}

export const START_GROUP = 'start-group';

/** The header's button for new things. With nothing to offer there is none. */
export function AddMenu({ onCreateCategory }: { onCreateCategory?(): void }) {
  const { t } = useI18n();
  const trigger = useRef<HTMLButtonElement>(null);
  const [open, setOpen] = useState(false);
  const entries = ZERuv.shared.chatMenus<ChatMenuEntry>();
  if (onCreateCategory) {
    entries.unshift({ title: t('base.chatPage.createCategory'), icon: <FolderPlus />, onClick: onCreateCategory });
  }
  if (entries.length === 0) return null;

  const name = t('base.chatPage.add');
  return (
    <>
      <IconButton
        ref={trigger}
        icon={<SquarePen />}
        label={name}
        data-testid="chat-add-entry"
        aria-haspopup="menu"
        aria-expanded={open}
        onClick={() => setOpen(!open)}
      />
      <NavFlyout
        open={open}
        onOpenChange={setOpen}
        triggerRef={trigger}
        placement="bottom-end"
        role="menu"
        ariaLabel={name}
      >
        {entries.map(({ key, title, icon, onClick }) => (
          <MenuItem
            key={key ?? title}
            icon={icon}
            data-track={key === START_GROUP ? 'channel_create_started' : undefined}
            onClick={() => {
              onClick?.();
              setOpen(false);
            }}
          >
            {title}
          </MenuItem>
        ))}
      </NavFlyout>
    </>
  );
}
