/*
 * Shows the friend requests that a NewFriendVM holds and lets the user accept them one by one.
 * What is drawn depends on the view model's data: a waiting or failure state while there is none,
 * a hint for an empty list, otherwise a LongList of rows. A click in a row hands the request to
 * friendSure, and the outcome comes back through the view model's fields when it notifies the
 * page. The button in the header pushes the form for adding a friend onto the left route.
 */
import { UserRoundPlus } from 'lucide-react';
import { ZERuv } from '@/framework/app/ZERuv';
import { CutText } from '@/framework/controls/CutText';
import { EmptyState } from '@/framework/controls/EmptyState';
import { LongList } from '@/framework/controls/LongList';
import { VZAvatar } from '@/framework/controls/VZAvatar';
import { VZButton } from '@/framework/controls/VZButton';
import { FriendApplyState } from '@/framework/people/friendApplies';
import { useI18n } from '@/framework/text/I18nProvider';
import { useViewModel } from '@/framework/viewModel/useViewModel';
import { LeftPage } from '../lists/LeftPage';
import { AwaitedList, personRef } from '../lists/rows';
import { FriendAdd } from './FriendAdd';
import { NewFriendVM, type ReceivedRequest } from './NewFriendVM';

/**
 * LongList is told this height, so a change to a row's layout that alters its height has to be
 * matched here.
 */
const ROW_HEIGHT = 56;

export function NewFriend() {
  const { t } = useI18n();
  const vm = useViewModel(() => new NewFriendVM());
  // Undefined means not fetched yet, which is different from an empty array. The three branches
  // below exclude one another on that basis, so a failure is drawn only as long as there is no
  // list to show.
  const requests = vm.data;
  const action = (
    <VZButton size="sm" onClick={() => ZERuv.routeLeft.push(<FriendAdd />)}>
      {t('contacts.friendAdd.title')}
    </VZButton>
  );
  return (
    <LeftPage title={t('contacts.header.newFriends')} action={action}>
      {!requests && <AwaitedList failure={vm.failure} onRetry={vm.load} />}
      {requests?.length === 0 && <EmptyState icon={<UserRoundPlus />} title={t('contacts.newFriend.empty')} />}
      {!!requests?.length && (
        <LongList
          className="vz-rows"
          items={requests}
          rowHeight={ROW_HEIGHT}
          keyOf={({ to_uid }) => to_uid}
          // Takes the focus of a request that has been answered, so that the Tab key leads to the others.
          listProps={{ tabIndex: -1 }}
        >
          {(request) => <RequestRow request={request} vm={vm} />}
        </LongList>
      )}
    </LeftPage>
  );
}

/**
 * The row keeps no state of its own. It gets the whole request because friendSure needs the token
 * besides the uid, and it reads the accepting set, which is changed in place, so it depends on
 * being rendered again after a notification.
 */
function RequestRow({ request, vm }: { request: ReceivedRequest; vm: NewFriendVM }) {
  const { t } = useI18n();
  const { to_uid: uid, to_name: name, remark, status } = request;
  // friendSure sets this status locally before the request is deleted on the server, so the row
  // shows the disabled button until the reloaded list arrives, or for longer if the deletion
  // fails.
  const accepted = status === FriendApplyState.accepted;
  return (
    <div className="vz-entry">
      <span className="vz-entry__face">
        <VZAvatar channel={personRef(uid)} />
      </span>
      <div className="vz-entry__lines">
        <CutText>{name}</CutText>
        {remark && <CutText className="vz-entry__note">{remark}</CutText>}
      </div>
      <VZButton
        size="sm"
        disabled={accepted}
        loading={vm.accepting.has(uid)}
        onClick={() => void vm.friendSure(request)}
      >
        {t(accepted ? 'contacts.newFriend.added' : 'contacts.newFriend.confirm')}
      </VZButton>
    </div>
  );
}
