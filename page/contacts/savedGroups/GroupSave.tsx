import { MessagesSquare } from 'lucide-react';
import { useEffect, useRef } from 'react';
import { ZERuv } from '@/framework/app/ZERuv';
import { succeeds } from '@/framework/controls/deed';
import { EmptyState } from '@/framework/controls/EmptyState';
import { VZButton } from '@/framework/controls/VZButton';
import { useI18n } from '@/framework/text/I18nProvider';
import { useViewModel } from '@/framework/viewModel/useViewModel';
import type { FinishButtonContext } from '@/framework/viewQueue/finishButtonState';
import { subscribeSpaceEntered } from '@/im/spaces/subscribeSpaceEntered';
import { LeftPage } from '../lists/LeftPage';
import { AwaitedList, EntryRow, RowList } from '../lists/rows';
import { ContactsSelect } from '../picker/ContactsSelect';
import { GroupSaveVM } from './GroupSaveVM';

/** The user's saved groups. */
export function GroupSave() {
  const { t } = useI18n();
  const vm = useViewModel(() => new GroupSaveVM());
  const groups = vm.data;
  const action = (
    <VZButton size="sm" onClick={() => ZERuv.routeLeft.push(<NewGroup onCreated={vm.load} />)}>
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

/** A group of the picked contacts, which the service names. */
function NewGroup({ onCreated }: { onCreated(): unknown }) {
  const uids = useRef<string[]>([]);
  const done = useRef<FinishButtonContext>(undefined);
  const isShown = useRef(false);

  // Once only: a second pop would take the page beneath.
  function leave() {
    if (isShown.current) ZERuv.routeLeft.pop();
    isShown.current = false;
  }

  // biome-ignore lint/correctness/useExhaustiveDependencies: `leave` reads nothing but a ref
  useEffect(() => {
    isShown.current = true;
    // The picked people belong to this space.
    const stop = subscribeSpaceEntered(leave);
    return () => {
      isShown.current = false;
      stop();
    };
  }, []);

  async function create() {
    done.current?.loading(true);
    if (await succeeds(ZERuv.dataSource.channelDataSource.createChannel(uids.current), 'base.spaceCreate.failed')) {
      leave();
      onCreated();
    }
    done.current?.loading(false);
  }

  return (
    <ContactsSelect
      showHeader
      showFinishButton
      onSelect={(items) => {
        uids.current = items.map(({ id }) => id);
      }}
      onFinishButtonContext={(context) => {
        done.current = context;
      }}
      onFinished={() => void create()}
      onBack={leave}
    />
  );
}
