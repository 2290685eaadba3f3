/*
 * Shows the members that `ContactsListVM` holds as a long list of buttons, each of which opens the
 * chat with that member. `Body` picks one of four views from `members` and `failure`: the list, an
 * empty state, a skeleton or an error with a retry. The order of its checks matters, since members
 * that are already there win over a failed refresh.
 */
import { UsersRound } from 'lucide-react';
import { AiBadge } from '@/framework/controls/AiBadge';
import { EmptyState } from '@/framework/controls/EmptyState';
import { LongList } from '@/framework/controls/LongList';
import { MenuColumn } from '@/framework/controls/MenuColumn';
import { Tag } from '@/framework/controls/Tag';
import { VZAvatar } from '@/framework/controls/VZAvatar';
import { VZButton } from '@/framework/controls/VZButton';
import { useI18n } from '@/framework/text/I18nProvider';
import { useViewModel } from '@/framework/viewModel/useViewModel';
import type { SpaceMemberRecord } from '@/im/spaces/spaceRecords';
import { CHANNEL_TYPE_PERSON } from '@/imClient/channelIds';
import { ContactsListVM } from './ContactsListVM';
import './ContactsList.css';

/**
 * Shared by the list, its rows and the skeleton. The list is told this height, so a row must
 * really have it.
 */
const ROW_HEIGHT = 48;
const SKELETON_ROWS = ['a', 'b', 'c', 'd', 'e', 'f'];

/** The contacts menu's page. */
export function ContactsList() {
  const { t } = useI18n();
  const vm = useViewModel(() => new ContactsListVM());
  return (
    <MenuColumn title={t('contacts.page.title')} count={vm.members?.length}>
      <Body vm={vm} />
    </MenuColumn>
  );
}

function Body({ vm }: { vm: ContactsListVM }) {
  const { t } = useI18n();
  if (vm.members?.length) {
    return (
      <LongList
        key={vm.spaceId}
        className="vz-contacts__list"
        items={vm.members}
        rowHeight={ROW_HEIGHT}
        keyOf={({ uid }) => uid}
      >
        {(member) => <MemberRow member={member} onClick={() => vm.open(member)} />}
      </LongList>
    );
  }
  // An array that has arrived empty is still truthy, so this means "nobody else here" and not
  // "still loading".
  if (vm.members) return <EmptyState icon={<UsersRound />} title={t('contacts.empty.members')} />;
  // Compared with undefined because the failure's text may be empty, and an empty text is a
  // failure too.
  if (vm.failure === undefined) {
    return (
      <div className="vz-contacts__skeleton" aria-busy>
        {SKELETON_ROWS.map((key) => (
          <div key={key} className="vz-contacts__row" style={{ height: ROW_HEIGHT }} />
        ))}
      </div>
    );
  }
  return (
    <EmptyState
      error
      title={t('contacts.page.loadFailed')}
      description={vm.failure}
      action={<VZButton onClick={vm.load}>{t('base.filePreview.retry')}</VZButton>}
    />
  );
}

/**
 * A member without a name is shown by uid. Only the roles 1 and 2 get a tag, so a plain member
 * with role 0 has none.
 */
function MemberRow({ member: { uid, name, role, robot }, onClick }: { member: SpaceMemberRecord; onClick(): void }) {
  const { t } = useI18n();
  return (
    <button type="button" className="vz-contacts__row" style={{ height: ROW_HEIGHT }} onClick={onClick}>
      <VZAvatar channel={{ channelID: uid, channelType: CHANNEL_TYPE_PERSON }} />
      <span className="vz-contacts__name" title={name}>
        {name || uid}
      </span>
      {robot === 1 && <AiBadge />}
      {(role === 1 || role === 2) && <Tag>{t(`contacts.role.${role}`)}</Tag>}
    </button>
  );
}
