/*
 * Draws one folder's mails from a `WorkspaceVM`: title and count, search and unread filter, rows,
 * and page buttons. Apart from the row focus and a ref for scrolling, the components here hold
 * nothing themselves; a user's action calls a method of the view model, and what that then holds
 * is drawn. `MailRecordsView` gives the loading flag to the `ReloadingArea` around `Rows`, which
 * leaves `Rows` to choose between an error, an empty state and the list. Opening a mail is also
 * told to the parent through `onOpen`, and a wish for a first mailbox through `openManagement`.
 */
import { ChevronLeft, ChevronRight, MailOpen, RefreshCw } from 'lucide-react';
import { useLayoutEffect, useRef } from 'react';
import { Chip } from '@/framework/controls/Chip';
import { EmptyState } from '@/framework/controls/EmptyState';
import { IconButton } from '@/framework/controls/IconButton';
import { Notice } from '@/framework/controls/Notice';
import { Search } from '@/framework/controls/Search';
import { useRowFocus } from '@/framework/controls/useRowFocus';
import { VZButton } from '@/framework/controls/VZButton';
import { useI18n } from '@/framework/text/I18nProvider';
import { BackToSidebar } from '../BackToSidebar';
import { inferMailboxRole, mailboxTitle } from '../folderRoles';
import { getErrorMessage } from '../gateway/failures';
import { ReloadingArea } from '../ReloadingArea';
import { MessageRow } from './MessageRow';
import type { WorkspaceVM } from './WorkspaceVM';
import './MailRecordsView.css';

interface MailRecordsViewProps {
  vm: WorkspaceVM;
  /** Where a first mailbox is made. */
  openManagement(): void;
  /** The user has opened a mail, and may have to be led to it. */
  onOpen(): void;
}

/** The mails of one folder. */
export function MailRecordsView(props: MailRecordsViewProps) {
  const { t } = useI18n();
  const { vm } = props;
  const title = mailboxTitle(vm.heading, t);
  const { selectedMailbox, page, search, unreadOnly } = vm;
  const area = useRef<HTMLDivElement>(null);
  // biome-ignore lint/correctness/useExhaustiveDependencies: whatever brings other mails also leads to their beginning
  useLayoutEffect(() => {
    // A layout effect runs before the browser paints, so the list is back at its top before the
    // user sees the change. On the first run the ref may lead to no element yet, hence the `?.`.
    area.current?.scrollTo(0, 0);
  }, [selectedMailbox, page, search, unreadOnly]);
  return (
    <section className="vz-mail-list" aria-label={title}>
      <header className="vz-mail-list__head" data-desktop-chrome="header">
        <BackToSidebar />
        <h2>{title}</h2>
        <span className="vz-mail-list__count">
          {(vm.total > 0 || !(vm.loading || vm.failure)) && t('mail.list.count', { values: { count: vm.total } })}
        </span>
        <IconButton icon={<RefreshCw />} label={t('mail.actions.refresh')} onClick={vm.refresh} />
      </header>
      <div className="vz-mail-list__filters">
        <Search value={vm.search} placeholder={t('mail.actions.search')} onChange={vm.setSearch} />
        <Chip pressed={vm.unreadOnly} onClick={() => vm.setUnreadOnly(!vm.unreadOnly)}>
          {t('mail.status.unread')}
        </Chip>
      </div>
      <ReloadingArea
        ref={area}
        loading={vm.loading}
        label={t('mail.status.loading')}
        rows={8}
        className="vz-mail-list__area"
      >
        <Rows {...props} />
      </ReloadingArea>
      <Pagination vm={vm} />
    </section>
  );
}

/**
 * The order of the checks matters. After a failed load, a list without mails says nothing about
 * the folder, so the failure has to be looked at before the emptiness.
 */
function Rows({ vm, openManagement, onOpen }: MailRecordsViewProps) {
  const { t } = useI18n();
  const { messages, failure, loading } = vm;
  const { handlers, tabIndexOf } = useRowFocus(messages.length);
  const folderRole = inferMailboxRole(vm.heading);
  const reason = failure && getErrorMessage(failure.error, t('mail.error.fallback'));
  // A failure of a `change`, such as a refused star, leaves the loaded list valid. It must not
  // take the place of the rows and is shown as a notice above them instead.
  const hasFailedToLoad = failure !== undefined && failure.of !== 'change';
  // A failed load replaces the list only if there is nothing to show or the rows no longer fit
  // what was asked for. Otherwise the rows stay, with the reason above them.
  if (hasFailedToLoad && (messages.length === 0 || vm.isOutdated)) {
    const retry = <VZButton onClick={vm.refresh}>{t('mail.actions.retry')}</VZButton>;
    return <EmptyState error title={t('mail.error.title')} description={reason} action={retry} />;
  }
  if (messages.length === 0) {
    // Nothing is known about the folder yet, so it must not be called empty. `ReloadingArea` has
    // the loading flag and stands in for the rows.
    if (loading) return null;
    const state = { icon: <MailOpen />, title: t('mail.empty.title') };
    if (!vm.mailbox) {
      const create = <VZButton onClick={openManagement}>{t('mail.addresses.createTitle')}</VZButton>;
      return <EmptyState {...state} description={t('mail.addresses.description')} action={create} />;
    }
    // With the search "hut" and no match this is false, and the description goes with it: the
    // folder may well hold other mails.
    const isEmptyFolder = !vm.search && !vm.unreadOnly;
    return <EmptyState {...state} description={isEmptyFolder && t('mail.empty.description')} />;
  }
  return (
    <>
      {reason && <Notice tone="error">{reason}</Notice>}
      <ul {...handlers}>
        {messages.map((message, index) => (
          <li key={message.id} data-index={index}>
            <MessageRow
              message={message}
              folderRole={folderRole}
              selected={message.id === vm.selectedMessageId}
              starring={vm.starringMessageIds.has(message.id)}
              tabIndex={tabIndexOf(index)}
              onSelect={(chosen) => {
                vm.selectMessage(chosen.id);
                // Not awaited, so the mail opens without waiting for the gateway to accept the
                // mark.
                void vm.markMessageRead(chosen);
                onOpen();
              }}
              onToggleStar={(chosen) => void vm.toggleStar(chosen)}
            />
          </li>
        ))}
      </ul>
    </>
  );
}

function Pagination({ vm }: { vm: WorkspaceVM }) {
  const { t } = useI18n();
  const { page, pageCount, loading } = vm;
  // A disabled button would lose the focus with every page that is turned.
  const step = (by: number) => ({
    'data-each-click': true,
    'aria-disabled': loading,
    // `aria-disabled` only announces the state and lets clicks through, so the handler itself has
    // to ignore them while a page loads. On page 2 of 3, `step(-1)` asks for page 1 and `step(1)`
    // for page 3; at either end the real `disabled` stops the button.
    onClick: () => loading || vm.setPage(page + by),
  });
  return (
    <footer className="vz-mail-list__pages">
      <span className="vz-mail-list__page">{t('mail.list.page', { values: { page } })}</span>
      <IconButton icon={<ChevronLeft />} label={t('mail.actions.previous')} disabled={page <= 1} {...step(-1)} />
      <span>{`${page} / ${pageCount}`}</span>
      <IconButton icon={<ChevronRight />} label={t('mail.actions.next')} disabled={page >= pageCount} {...step(1)} />
    </footer>
  );
}
