/*
 * Lays out the contacts column: the bot banner, the search box, then either search results or the
 * directory, and a dialog on top. One view model is created for the page and handed to the parts,
 * which read their state from it and report clicks to it. The body is keyed by space, so a change
 * of space mounts it afresh and no local state of its lists carries over.
 */
import { ErrorBoundary } from '@/framework/controls/ErrorBoundary';
import { MenuColumn } from '@/framework/controls/MenuColumn';
import { VZAvatar } from '@/framework/controls/VZAvatar';
import { useI18n } from '@/framework/text/I18nProvider';
import { useViewModel } from '@/framework/viewModel/useViewModel';
import { BotFatherBanner } from '../bots/BotFatherBanner';
import { BOT_FATHER } from '../bots/botLists';
import { AwaitedList, personRef } from '../lists/rows';
import { ProfileDialog } from '../profile/ProfileDialog';
import { trackContactMessage } from '../profile/trackContactMessage';
import { GroupCard } from '../savedGroups/GroupCard';
import { ContactsDirectory } from './ContactsDirectory';
import { ContactsHeaders } from './ContactsHeaders';
import { ContactsListVM } from './ContactsListVM';
import { ContactsSearchBox, ContactsSearchResults } from './ContactsSearch';
import './ContactsList.css';

/** The contacts menu's page. */
export function ContactsList() {
  const { t } = useI18n();
  const vm = useViewModel(() => new ContactsListVM());
  const title = t('contacts.page.title');
  return (
    <MenuColumn title={title} trailing={<ContactsHeaders />}>
      <ErrorBoundary moduleName={title}>
        <BotFatherBanner
          avatar={<VZAvatar channel={personRef(BOT_FATHER.uid)} />}
          description={t('contacts.botFather.desc')}
          onClick={vm.openBotFather}
        />
        <ContactsSearchBox vm={vm} />
        <div key={vm.spaceId} className="vz-contacts">
          <Body vm={vm} />
        </div>
        <Dialog vm={vm} />
      </ErrorBoundary>
    </MenuColumn>
  );
}

function Body({ vm }: { vm: ContactsListVM }) {
  const { t } = useI18n();
  const { failures, load } = vm.loader;
  // The order decides what is seen: search results cover the directory while they exist. With
  // neither results nor an index, the page waits, or shows why the members failed to load.
  if (vm.results) return <ContactsSearchResults vm={vm} results={vm.results} />;
  if (vm.index) return <ContactsDirectory vm={vm} index={vm.index} />;
  return <AwaitedList failure={failures.spaceMembers} failureTitle={t('contacts.page.loadFailed')} onRetry={load} />;
}

/**
 * The dialog's `kind` picks the card: a group gets its own, anything else a profile, where 'bot'
 * also sets `isBot`. The keys by group number and uid make a new target start with a fresh dialog
 * instead of inheriting the state of the last.
 */
function Dialog({ vm }: { vm: ContactsListVM }) {
  const { dialog, closeDialog } = vm;
  if (!dialog) return null;
  if (dialog.kind === 'group') {
    const { group_no: groupNo, name, member_count: memberCount } = dialog.group;
    return (
      <GroupCard key={groupNo} {...{ groupNo, name, memberCount }} onClose={closeDialog} onEnterChat={vm.enterGroup} />
    );
  }
  return (
    <ProfileDialog
      key={dialog.uid}
      target={{ uid: dialog.uid, trackContactMessageEntry: true }}
      isBot={dialog.kind === 'bot'}
      onClose={closeDialog}
      onBotChat={({ channelID }) => trackContactMessage(channelID, true)}
    />
  );
}
