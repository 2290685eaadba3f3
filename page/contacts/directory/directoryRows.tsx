/*
 * Draws the rows of the directory and of its search. Each row turns its record into a channel
 * reference and the parts of an EntryRow, and hands clicks back to the view model, which decides
 * what opens. A bot's row in the directory also mounts Presence, which starts following the bot
 * and draws its badge.
 */
import { useEffect } from 'react';
import { ZERuv } from '@/framework/app/ZERuv';
import { AiBadge } from '@/framework/controls/AiBadge';
import { Tag } from '@/framework/controls/Tag';
import { getCurrentImChannelInfo } from '@/framework/im/currentImChannels';
import { OnlineStatusBadge } from '@/framework/people/OnlineStatusBadge';
import { getOnlineTip, needShowOnlineStatus } from '@/framework/people/onlineStatus';
import { useI18n } from '@/framework/text/I18nProvider';
import { useMinute } from '@/framework/timing/useMinute';
import { useListener } from '@/framework/viewModel/useViewModel';
import { useChannelInfo } from '@/im/channels/useChannelInfo';
import { SPACE_ROLE_ADMIN, SPACE_ROLE_OWNER } from '@/im/model/roles';
import { EntryRow, personRef } from '../lists/rows';
import type { BotPresence } from './BotPresence';
import type { ContactsListVM } from './ContactsListVM';
import { type Entry, type GroupEntry, groupName, groupRef, plainName } from './roster';

interface RowProps {
  vm: ContactsListVM;
  tabIndex: number;
}

/**
 * Only bots get Presence. A bot that is no member has no spaceRole, so neither role tag appears.
 */
export function PersonRow({ vm, tabIndex, entry: { uid, name, robot, spaceRole } }: RowProps & { entry: Entry }) {
  const { t } = useI18n();
  const channel = personRef(uid);
  return (
    <EntryRow
      channel={channel}
      name={plainName(name)}
      presence={robot && <Presence presence={vm.presence} uid={uid} />}
      badges={
        <>
          {robot && <AiBadge />}
          {spaceRole === SPACE_ROLE_ADMIN && <Tag tone="warning">{t('contacts.role.1')}</Tag>}
          {spaceRole === SPACE_ROLE_OWNER && <Tag className="vz-contacts__owner">{t('contacts.role.2')}</Tag>}
        </>
      }
      selected={ZERuv.shared.openChannel?.isEqual(channel)}
      tabIndex={tabIndex}
      onClick={() => vm.handleContactClick(uid, robot)}
    />
  );
}

/** A person or bot that the search has found, under the name as it is stored. */
export function FoundRow({ vm, tabIndex, entry: { uid, name, robot } }: RowProps & { entry: Entry }) {
  // No Presence is mounted here, so drawing a search hit doesn't start following a bot.
  return (
    <EntryRow
      channel={personRef(uid)}
      name={name}
      badges={robot && <AiBadge />}
      tabIndex={tabIndex}
      onClick={() => vm.handleContactClick(uid, robot)}
    />
  );
}

export function GroupRow({ vm, tabIndex, group }: RowProps & { group: GroupEntry }) {
  const { t } = useI18n();
  const channel = groupRef(group);
  // What nobody has asked for yet isn't fetched for the row alone.
  useChannelInfo(getCurrentImChannelInfo(channel) && channel);
  // groupName looks the channel info up at each draw, so a known remark comes before group.name.
  return (
    <EntryRow
      channel={channel}
      name={groupName(group)}
      badges={<Tag>{t('contacts.tag.group')}</Tag>}
      tabIndex={tabIndex}
      onClick={() => vm.handleGroupClick(group)}
    />
  );
}

/** A bot is followed from when its row is first drawn. */
function Presence({ presence, uid }: { presence: BotPresence; uid: string }) {
  // Listening here rather than in PersonRow keeps a change of presence from redrawing the whole
  // row.
  useListener(presence);
  useMinute();
  // Runs after the first draw, and again only when the presence or the uid changes, not at each
  // redraw.
  useEffect(() => presence.track([uid]), [presence, uid]);
  const info = presence.of(uid);
  // While nothing is known of the bot, there is no badge.
  return info && needShowOnlineStatus(info) ? <OnlineStatusBadge tip={getOnlineTip(info)} /> : null;
}
