/*
 * Draws the button for a thread's further actions and the menu behind it. The outer component owns
 * the open state and wraps each action so that the menu closes before the action runs. The inner
 * one picks the entries from the user's rights, the thread's status and what is enabled, and
 * passes the work on: to dialogs that receive the shown model, to navigation, or to the host's
 * callbacks.
 */
import { Archive, ArchiveRestore, Ellipsis, Maximize2, Pencil, Search, Trash2, Webhook } from 'lucide-react';
import { useRef, useState } from 'react';
import { flushSync } from 'react-dom';
import { ZERuv } from '@/framework/app/ZERuv';
import { IconButton } from '@/framework/controls/IconButton';
import { MenuItem, MenuSeparator } from '@/framework/controls/Menu';
import { NavFlyout } from '@/framework/controls/NavFlyout';
import { useI18n } from '@/framework/text/I18nProvider';
import { ThreadStatus } from '@/im/model/threads';
import type { ThreadRecord } from '@/im/sources/sourceRecords';
import { deriveArchiveAction } from '@/im/threads/archiveAction';
import { threadChannel } from '@/im/threads/archiveState';
import { isChannelSearchEnabled } from '@/search/channel/channelSearch';
import { confirmArchiving } from './archiving';
import type { ThreadPanelVM } from './ThreadPanelVM';
import { askForNewName, confirmDeleting, openFullView } from './threadActions';
import type { GroupRights } from './useGroupRights';

interface ThreadMenuProps {
  shown: ThreadPanelVM;
  rights: GroupRights;
  onOpenWebhooks(): void;
  onDeleted(thread: ThreadRecord): void;
}

/** "More actions". Renaming and deleting are offered to every member; the service decides. */
export function ThreadMenu(props: ThreadMenuProps) {
  const { t } = useI18n();
  const trigger = useRef<HTMLButtonElement>(null);
  const [open, setOpen] = useState(false);
  // Undefined until the thread has loaded; the button is disabled for that time and the flyout has
  // no items.
  const { thread } = props.shown;
  const label = t('base.threadPanel.moreActions');

  // The menu is gone first and has given its button the focus, to which a dialog then returns.
  const choose = (action: () => void) => () => {
    // A plain setOpen in a click handler would be batched until the handler returns, so the action
    // would run with the menu still in the document.
    flushSync(() => setOpen(false));
    action();
  };

  return (
    <>
      <IconButton
        ref={trigger}
        icon={<Ellipsis />}
        label={label}
        disabled={!thread}
        aria-haspopup="menu"
        aria-expanded={open}
        onClick={() => setOpen(true)}
      />
      <NavFlyout
        open={open}
        onOpenChange={setOpen}
        triggerRef={trigger}
        placement="bottom-end"
        role="menu"
        ariaLabel={label}
      >
        {thread && <Items {...props} thread={thread} choose={choose} />}
      </NavFlyout>
    </>
  );
}

interface ItemsProps extends ThreadMenuProps {
  thread: ThreadRecord;
  /**
   * Answers a click handler; nothing closes or runs until that handler is called.
   */
  choose(action: () => void): () => void;
}

function Items({ shown, thread, rights, choose, onOpenWebhooks, onDeleted }: ItemsProps) {
  const { t } = useI18n();
  // The same derivation as for a row in the list, so both places offer the same action. Undefined
  // leaves the entry out.
  const archiveAction = rights.canEditThread(thread) ? deriveArchiveAction(thread) : undefined;
  // In a disbanded group this is false even for a member, which removes webhooks and deleting.
  // Renaming asks for membership alone.
  const isOpen = rights.isMember && !rights.disbanded;
  // An archived thread has no webhook entry, whatever the rights. The entry also needs its
  // endpoint to be filled.
  const takesWebhooks = thread.status === ThreadStatus.Active && isOpen;
  const search = () => openFullView(thread, { openChannelSearch: true, fromSidebarList: true });
  // The callback holds the thread of this render, so the host is told of the one the question was
  // about.
  const remove = () => confirmDeleting(shown, thread, () => onDeleted(thread));

  return (
    <>
      <MenuItem icon={<Maximize2 size={16} />} onClick={choose(() => openFullView(thread))}>
        {t('base.threadPanel.openFullView')}
      </MenuItem>
      {rights.isMember && (
        <MenuItem icon={<Pencil size={16} />} onClick={choose(() => askForNewName(shown, thread))}>
          {t('base.threadPanel.editNameTitle')}
        </MenuItem>
      )}
      {archiveAction && (
        <MenuItem
          icon={archiveAction === 'archive' ? <Archive size={16} /> : <ArchiveRestore size={16} />}
          onClick={choose(() => confirmArchiving(shown, thread, archiveAction))}
        >
          {t(`base.module.thread.${archiveAction}`)}
        </MenuItem>
      )}
      {isChannelSearchEnabled(threadChannel(thread.channel_id)) && (
        <MenuItem icon={<Search size={16} />} onClick={choose(search)}>
          {t('base.threadPanel.searchMessages')}
        </MenuItem>
      )}
      {takesWebhooks && ZERuv.endpoints.isFilled('channelWebhookPanel') && (
        <MenuItem icon={<Webhook size={16} />} onClick={choose(onOpenWebhooks)}>
          {t('base.threadPanel.webhook')}
        </MenuItem>
      )}
      {isOpen && (
        <>
          <MenuSeparator />
          <MenuItem danger icon={<Trash2 size={16} />} onClick={choose(remove)}>
            {t('base.threadPanel.delete')}
          </MenuItem>
        </>
      )}
    </>
  );
}
