/*
 * Draws one member as a row, either to open and perhaps remove, or to tick. The rows that show
 * presence get their badge from a hook that loads the person's information; the plain checkbox
 * takes a finished badge or none, so a long list can use it without that cost.
 */
import { UserMinus } from 'lucide-react';
import type { ReactNode } from 'react';
import { Checkbox } from '@/framework/controls/Checkbox';
import { IconButton } from '@/framework/controls/IconButton';
import { OnlineStatusBadge } from '@/framework/people/OnlineStatusBadge';
import { getOnlineTip, needShowOnlineStatus } from '@/framework/people/onlineStatus';
import { useI18n } from '@/framework/text/I18nProvider';
import { memberName } from '@/im/channels/channelName';
import { useChannelInfo } from '@/im/channels/useChannelInfo';
import type { Subscriber } from '@/imClient/records';
import { MemberIdentity } from './MemberIdentity';
import { personOf } from './memberFacts';

/**
 * `SubscriberList` gives this to its long list as the row height, so it has to agree with the
 * height at which the rows are drawn.
 */
export const MEMBER_ROW_HEIGHT = 48;

/** Drawing the row fetches the person's information, which brings the viewer's remark and the online state. */
function usePresenceBadge(member: Subscriber) {
  const { info } = useChannelInfo(personOf(member));
  // Until the information has arrived there is no badge, and the row shows without one.
  return info && needShowOnlineStatus(info) && <OnlineStatusBadge tip={getOnlineTip(info)} />;
}

interface RowProps {
  member: Subscriber;
  tabIndex?: number;
}

export function MemberRow({ member, tabIndex, onOpen, onRemove }: RowProps & { onOpen(): void; onRemove?(): void }) {
  const { t } = useI18n();
  const badge = usePresenceBadge(member);
  // Two buttons side by side, as a button can't hold another. The tab index goes to the opening
  // one.
  return (
    <div className="vz-member-row vz-member-row--active">
      <button type="button" className="vz-member-row__open" tabIndex={tabIndex} onClick={onOpen}>
        <MemberIdentity member={member} badge={badge} />
      </button>
      {onRemove && <IconButton icon={<UserMinus />} label={t('base.subscribers.remove')} onClick={onRemove} />}
    </div>
  );
}

interface ChoiceProps extends RowProps {
  /**
   * Held by the caller; a click only calls `onToggle`.
   */
  checked: boolean;
  onToggle(): void;
}

export function MemberChoiceRow(props: ChoiceProps) {
  // A component of its own, so that the hook runs for this row and not for a bare
  // `MemberCheckbox`.
  return <MemberCheckbox {...props} badge={usePresenceBadge(props.member)} />;
}

/** It asks the service nothing, so hundreds may be drawn at once. */
export function MemberCheckbox({ member, badge, checked, tabIndex, onToggle }: ChoiceProps & { badge?: ReactNode }) {
  return (
    <Checkbox fillsRow checked={checked} ariaLabel={memberName(member)} tabIndex={tabIndex} onCheck={onToggle}>
      <MemberIdentity member={member} badge={badge} />
    </Checkbox>
  );
}
