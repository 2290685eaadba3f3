/*
 * Lays out the mail menu on top of two view models. NavigationVM loads the agent mailboxes and
 * folders and holds the selection; SidebarVM takes the clicks, leads the right pane and knows
 * which entry to mark. The refresh button is the exception and goes straight to the navigation.
 * Loading and failure come from the navigation alone.
 */
import { ChevronRight, Mail, RefreshCw, SlidersHorizontal, SquarePen } from 'lucide-react';
import { CutText } from '@/framework/controls/CutText';
import { EmptyState } from '@/framework/controls/EmptyState';
import { IconButton } from '@/framework/controls/IconButton';
import { MenuColumn } from '@/framework/controls/MenuColumn';
import { Notice } from '@/framework/controls/Notice';
import { Tag } from '@/framework/controls/Tag';
import { VZButton } from '@/framework/controls/VZButton';
import { useI18n } from '@/framework/text/I18nProvider';
import { useViewModel } from '@/framework/viewModel/useViewModel';
import { getErrorMessage } from '../gateway/failures';
import { ReloadingArea } from '../ReloadingArea';
import { FolderList } from './FolderList';
import { MailboxChooser } from './MailboxChooser';
import { NavigationVM } from './NavigationVM';
import { SidebarVM } from './SidebarVM';
import './MailSidebar.css';

/** The page of the mail menu: the agent mailboxes of the space, and the folders of the selected one. */
export function MailSidebar() {
  const { t } = useI18n();
  const navigation = useViewModel(() => new NavigationVM());
  // Needs the very navigation that is drawn here: it takes the default folder from its list, and
  // composes only while it has a selected mailbox.
  const vm = useViewModel(() => new SidebarVM(navigation));
  // Before it is mounted the navigation reports loading as well. The disabled folders need both an
  // ended load and no selection, so they do not flash up on the first render.
  const { agentMailboxes, mailboxes, selected, loading, failure } = navigation;
  // Serves as the visible heading and as the accessible name of the folder navigation.
  const folders = t('mail.navigation.mailboxes');
  // Undefined as long as nothing failed. With folders in hand the reason stands above them as a
  // notice; with none it takes the place of the list.
  const reason = failure && getErrorMessage(failure.error, t('mail.error.fallback'));
  // Just one entry is marked at a time: while the addresses are managed, the folder list gets no
  // active name and the manage button carries the mark instead.
  return (
    <MenuColumn icon={<Mail size={20} />} title={t('mail.header.title')} trailing={<Tag>{t('mail.header.beta')}</Tag>}>
      <div className="vz-mail-sidebar__head">
        <VZButton variant="primary" block icon={<SquarePen size={16} />} disabled={!selected} onClick={vm.compose}>
          {t('mail.actions.compose')}
        </VZButton>
        <MailboxChooser
          mailboxes={agentMailboxes}
          selected={selected}
          loading={loading}
          onSelect={vm.selectAgentMailbox}
        />
      </div>
      <div className="vz-mail-sidebar__manage">
        <button
          type="button"
          className="vz-press-row vz-mail-folders__row"
          aria-current={vm.managing ? 'page' : undefined}
          onClick={vm.manage}
        >
          <SlidersHorizontal size={16} />
          <CutText className="vz-mail-folders__name">{t('mail.addresses.manage')}</CutText>
          <ChevronRight size={16} />
        </button>
      </div>
      <div className="vz-mail-sidebar__heading">
        <h2>{folders}</h2>
        <IconButton
          size="sm"
          icon={<RefreshCw size={16} />}
          label={t('mail.actions.refresh')}
          onClick={navigation.refresh}
        />
      </div>
      <ReloadingArea loading={loading} label={t('mail.status.loading')} rows={6} className="vz-mail-sidebar__folders">
        <nav aria-label={folders}>
          {reason && mailboxes.length > 0 && <Notice tone="error">{reason}</Notice>}
          {reason && mailboxes.length === 0 ? (
            <EmptyState error title={reason} />
          ) : (
            <FolderList
              folders={mailboxes}
              missing={!loading && !selected}
              activeName={vm.managing ? undefined : vm.folderName}
              onSelect={vm.selectFolder}
            />
          )}
        </nav>
      </ReloadingArea>
    </MenuColumn>
  );
}
