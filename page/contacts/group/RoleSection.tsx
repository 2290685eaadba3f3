/*
 * Draws the holders of one role, managers or bot admins, with buttons to add and remove them if
 * `canManage` is set. `ROLES` supplies the candidate test and the varying parts of the text keys,
 * picked by `kind`. The section changes no list itself: the picked uids go to `onAdd` and a
 * confirmed removal to `onRemove`. Its rows come from `members`, so the parent has to pass a new
 * list before a change shows.
 */
import { Plus, UserMinus } from 'lucide-react';
import { CutText } from '@/framework/controls/CutText';
import { IconButton } from '@/framework/controls/IconButton';
import { Tag } from '@/framework/controls/Tag';
import { Tooltip } from '@/framework/controls/Tooltip';
import { VZAvatar } from '@/framework/controls/VZAvatar';
import { VZButton } from '@/framework/controls/VZButton';
import { vzConfirm } from '@/framework/controls/vzConfirm';
import { getCurrentImChannelSubscribers } from '@/framework/im/currentImChannels';
import { useI18n } from '@/framework/text/I18nProvider';
import { memberName } from '@/im/channels/channelName';
import { GroupRole } from '@/im/model/roles';
import type { Channel, Subscriber } from '@/imClient/records';
import type { SettingsRoute } from '../channelSettings/routeData';
import { pushChoicePage } from '../members/choicePage';
import { isBotAdmin, isBotMember, personOf } from '../members/memberFacts';
import { createChannelSettingMemberSearch } from '../members/memberSearch';
import { SubscriberList } from '../members/SubscriberList';

/** What differs between the two roles that can be given and taken. Texts are keys under `base.groupManagement`. */
const ROLES = {
  manager: {
    title: 'ownerAndManagers',
    empty: 'noManagers',
    name: 'Manager',
    holder: 'Member',
    addTestid: 'group-add-manager-btn',
    removeTestid: undefined,
    // Only people with the plain role pass. The owner and those who are managers already have
    // another role and so are not offered.
    isCandidate: (member: Subscriber) => !isBotMember(member) && member.role === GroupRole.normal,
  },
  botAdmin: {
    title: 'botAdmins',
    empty: 'noBotAdmins',
    name: 'BotAdmin',
    holder: 'Bot',
    addTestid: 'group-add-bot-admin-btn',
    removeTestid: 'group-bot-admin-remove-btn',
    // Bots that are admins already are left out, so the picker can't give the role twice.
    isCandidate: (member: Subscriber) => isBotMember(member) && !isBotAdmin(member),
  },
} as const;

interface RoleSectionProps {
  kind: keyof typeof ROLES;
  channel: Channel;
  route: SettingsRoute;
  members: Subscriber[];
  /**
   * Hides the add and remove buttons when false; the holders are listed either way.
   */
  canManage: boolean;
  /** Answers whether the picker may close. */
  onAdd(uids: string[]): Promise<boolean>;
  onRemove(uid: string): Promise<unknown>;
}

/** The holders of one role, with the means to add and remove some. */
export function RoleSection({ kind, channel, route, members, canManage, onAdd, onRemove }: RoleSectionProps) {
  const { t } = useI18n();
  const { title, empty, name, holder, addTestid, removeTestid, isCandidate } = ROLES[kind];

  function pushPicker() {
    // `as const` keeps the keys literal, so that they can be checked as text keys. For `botAdmin`
    // the `holder` is `Bot`, which gives `searchBotPlaceholder`, `noBotCandidates` and
    // `noBotMatches`.
    const texts = {
      search: `base.groupManagement.search${holder}Placeholder`,
      empty: `base.groupManagement.no${holder}Candidates`,
      noMatch: `base.groupManagement.no${holder}Matches`,
    } as const;
    // Read at the click and not while drawing, so each opening of the picker searches the
    // subscribers known at that moment.
    const localSearch = createChannelSettingMemberSearch(getCurrentImChannelSubscribers(channel));
    const list = { channel, filter: isCandidate, localSearch, texts };
    pushChoicePage(route, {
      title: `base.groupManagement.add${name}`,
      hint: `base.groupManagement.select${holder}`,
      draw: (onSelect) => <SubscriberList {...list} onSelect={onSelect} />,
      // The page closes only if the answer that comes back through `busyWith` is truthy. When
      // `onAdd` answers false, the picker stays open for another try.
      async onFinish({ selected, busyWith, close }) {
        if (await busyWith(onAdd(selected.map(({ uid }) => uid)))) close();
      },
    });
  }

  function askToRemove(member: Subscriber) {
    vzConfirm({
      title: t(`base.groupManagement.remove${name}Title`),
      content: t(`base.groupManagement.remove${name}Content`, { values: { name: memberName(member) } }),
      // Hands the promise of `onRemove` back to `vzConfirm` instead of dropping it, so the dialog
      // can follow how the removal ends.
      onOk: () => onRemove(member.uid),
    });
  }

  const heading = t(`base.groupManagement.${title}`);
  const removeText = t('base.groupManagement.removeMember');
  return (
    <section className="vz-section" aria-label={heading}>
      <div className="vz-group-management__head">
        <h3>{heading}</h3>
        {canManage && (
          <VZButton size="sm" variant="ghost" icon={<Plus />} data-testid={addTestid} onClick={pushPicker}>
            {t(`base.groupManagement.add${name}`)}
          </VZButton>
        )}
      </div>
      {members.length === 0 && <p className="vz-group-management__empty">{t(`base.groupManagement.${empty}`)}</p>}
      <ul className="vz-members__plain-list">
        {members.map((member) => {
          // The owner may stand among the managers, but that role isn't given or taken here. Such
          // a row is tagged `owner` and has no remove button, even with `canManage`. For all other
          // rows `kind` itself is the tag's key, `manager` or `botAdmin`.
          const isOwner = kind === 'manager' && member.role === GroupRole.owner;
          return (
            <li key={member.uid} className="vz-member-row">
              <span className="vz-member">
                <VZAvatar className="vz-member__face" channel={personOf(member)} />
                <CutText>{memberName(member)}</CutText>
                <Tag>{t(`base.groupManagement.${isOwner ? 'owner' : kind}`)}</Tag>
              </span>
              {canManage && !isOwner && (
                <Tooltip content={removeText}>
                  <IconButton
                    tooltip={false}
                    icon={<UserMinus />}
                    label={`${removeText} ${memberName(member)}`}
                    data-testid={removeTestid}
                    onClick={() => askToRemove(member)}
                  />
                </Tooltip>
              )}
            </li>
          );
        })}
      </ul>
    </section>
  );
}
