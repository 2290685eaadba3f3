/*
 * Lists folders as buttons with an icon, a label and the unread count. The role inferred from a
 * folder decides its icon and whether it is shown. Without a mailbox a fixed set of empty folders
 * appears instead, all disabled and none marked as current.
 */
import { FileText, Inbox, type LucideIcon, Mail, Send, Star, Trash2 } from 'lucide-react';
import { Badge } from '@/framework/controls/Badge';
import { CutText } from '@/framework/controls/CutText';
import { useI18n } from '@/framework/text/I18nProvider';
import { inferMailboxRole, mailboxLabel } from '../folderRoles';
import type { Mailbox } from '../gateway/records';

/**
 * A role without an entry, or a folder without a role, gets the plain mail icon.
 */
const ICONS: Record<string, LucideIcon | undefined> = {
  inbox: Inbox,
  sent: Send,
  starred: Star,
  drafts: FileText,
  trash: Trash2,
};

/** What a space without an agent mailbox shows. */
const EMPTY_MAILBOX_NAVIGATION = ['inbox', 'starred', 'drafts', 'sent', 'trash', 'junk'].map(
  (role): Mailbox => ({ id: `empty-${role}`, name: role, role, total: 0, unread: 0 }),
);

interface FolderListProps {
  folders: readonly Mailbox[];
  /** There is no mailbox whose folders these could be. */
  missing: boolean;
  /**
   * Compared with the folder's name, not its id. When it is left out, no folder is marked.
   */
  activeName?: string;
  onSelect(folder: Mailbox): void;
}

export function FolderList({ folders, missing, activeName, onSelect }: FolderListProps) {
  const { t } = useI18n();
  // The archive is filtered out of real folders only; the fixed set does not contain it.
  const shown = missing ? EMPTY_MAILBOX_NAVIGATION : folders.filter((folder) => inferMailboxRole(folder) !== 'archive');
  return (
    <ul className="vz-mail-folders">
      {shown.map((folder) => {
        const Icon = ICONS[inferMailboxRole(folder) ?? ''] ?? Mail;
        return (
          <li key={folder.id}>
            <button
              type="button"
              className="vz-press-row vz-mail-folders__row"
              aria-current={!missing && folder.name === activeName ? 'page' : undefined}
              disabled={missing}
              onClick={() => onSelect(folder)}
            >
              <Icon size={16} />
              <CutText className="vz-mail-folders__name">{mailboxLabel(folder, t)}</CutText>{' '}
              <Badge count={folder.unread} />
            </button>
          </li>
        );
      })}
    </ul>
  );
}
