import type { i18n } from '@/framework/text/i18n';
import type { Mailbox, MailboxRole } from './gateway/records';

type Translate = typeof i18n.t;
type FolderName = Pick<Mailbox, 'name' | 'role'>;

const ROLES: readonly string[] = [
  'inbox',
  'starred',
  'sent',
  'drafts',
  'trash',
  'junk',
  'archive',
] satisfies MailboxRole[];

/** A gateway that gives no roles names its folders like them. */
export function inferMailboxRole({ role, name }: FolderName): string | undefined {
  if (role) return role;
  const likely = name.toLowerCase() === 'spam' ? 'junk' : name.toLowerCase();
  return ROLES.includes(likely) ? likely : undefined;
}

/** The folder of that name, else the first with that role. */
export function findMailbox(folders: readonly Mailbox[], role?: string, name?: string): Mailbox | undefined {
  const named = name ? folders.find((folder) => folder.name === name) : undefined;
  return named ?? (role ? folders.find((folder) => inferMailboxRole(folder) === role) : undefined);
}

/** What the sidebar calls a folder. */
export function mailboxLabel(folder: Mailbox, t: Translate): string {
  const role = inferMailboxRole(folder);
  return role === 'archive' ? folder.name : nameOfRole(role, t) || folder.name;
}

/** The heading of a folder's messages, also while the folder isn't known yet. */
export function mailboxTitle(folder: FolderName | undefined, t: Translate): string {
  return (folder && (nameOfRole(inferMailboxRole(folder), t) || folder.name)) || t('mail.records.received');
}

function nameOfRole(role: string | undefined, t: Translate): string {
  return role && ROLES.includes(role) ? t(`mail.mailbox.${role as MailboxRole}`) : '';
}
