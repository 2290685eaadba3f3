/*
 * Lists the saved groups and lets the user create another one. `GroupSaveVM` supplies the data:
 * until it is there the page shows the waiting or failed state with a retry, then the empty state
 * or the rows, which open their conversations. The button pushes a contact picker, and a
 * successful creation closes it and loads the list again.
 */
import { MessagesSquare } from 'lucide-react';
import { ZERuv } from '@/framework/app/ZERuv';
import { succeeds } from '@/framework/controls/deed';
import { EmptyState } from '@/framework/controls/EmptyState';
import { VZButton } from '@/framework/controls/VZButton';
import { useI18n } from '@/framework/text/I18nProvider';
import { useViewModel } from '@/framework/viewModel/useViewModel';
import { LeftPage } from '../lists/LeftPage';
import { AwaitedList, EntryRow, RowList } from '../lists/rows';
import { sendCreation } from '../operations/creation';
import { ContactsSelect } from '../picker/ContactsSelect';
import { GroupSaveVM } from './GroupSaveVM';

/** The user's saved groups. */
export function GroupSave() {
  const { t } = useI18n();
  const vm = useViewModel(() => new GroupSaveVM());
  const groups = vm.data;
  const action = (
    <VZButton size="sm" onClick={() => pushNewGroup(vm.load)}>
      {t('contacts.groupSave.createGroup')}
    </VZButton>
  );
  return (
    <LeftPage title={t('contacts.header.savedGroups')} action={action}>
      {!groups && <AwaitedList failure={vm.failure} onRetry={vm.load} />}
      {groups?.length === 0 && <EmptyState icon={<MessagesSquare />} title={t('contacts.groupSave.empty')} />}
      {!!groups?.length && (
        <RowList items={groups} keyOf={({ channel }) => channel.channelID}>
          {({ channel, title }, tabIndex) => (
            <EntryRow
              channel={channel}
              name={title}
              tabIndex={tabIndex}
              onClick={() => ZERuv.endpoints.showConversation(channel)}
            />
          )}
        </RowList>
      )}
    </LeftPage>
  );
}

/** Makes a group of the contacts that are picked, which the service names. */
function pushNewGroup(onCreated: () => unknown): void {
  // `close` may be named inside its own initializer because it is read only when a callback runs,
  // after `push` has returned.
  const close = ZERuv.routeLeft.push(<ContactsSelect onBack={() => close()} onDone={create} />);

  async function create(uids: string[]) {
    const creation = sendCreation(() => ZERuv.dataSource.channelDataSource.createChannel(uids));
    // A creation that fails leaves the picker open and the list as it was.
    if (!(await succeeds(creation, 'base.spaceCreate.failed'))) return;
    close();
    onCreated();
  }
}
