// The rows of the classic search. They ask who somebody is only while their tab is active.
import { AiBadge } from '@/framework/controls/AiBadge';
import { VZAvatar } from '@/framework/controls/VZAvatar';
import { FileHelper } from '@/framework/format/fileSizes';
import { getTimeStringAutoShort2 } from '@/framework/format/time';
import { getCurrentImChannelInfo } from '@/framework/im/currentImChannels';
import { personName } from '@/im/channels/channelName';
import { useChannelInfo } from '@/im/channels/useChannelInfo';
import { CHANNEL_TYPE_PERSON, type ChannelRef } from '@/imClient/channelIds';
import { textOf } from '@/imClient/contents';
import type { ChannelInfo } from '@/imClient/records';
import { amountOf } from '@/messages/payload';
import { ChannelSearchSnippetContent as Snippet } from '../results/ChannelSearchSnippetContent';
import { readMarks } from '../results/highlights';
import type { LegacyChannelHit, LegacyFriendHit, LegacyMessageHit } from '../service/legacyRecords';
import {
  contactSourceFields,
  digestOf,
  hasSource,
  senderSourceFields,
  shownName,
  sourceSpaceName,
} from './classicRules';
import { EntryLine, EntryRow, factsLine, SourceSpace } from './EntryRow';
import { fileIcon } from './hitIcons';

/**
 * The rows for files and messages leave the keyword unused: their names show the marks that the
 * service has set. A click hands back the whole hit.
 */
interface RowProps<Hit> {
  hit: Hit;
  keyword?: string;
  isActive?: boolean;
  onClick(hit: Hit): void;
}

/**
 * Serves friends as well as groups, since both carry the same two channel fields.
 */
function channelOf({ channel_id, channel_type }: LegacyChannelHit): ChannelRef {
  return { channelID: channel_id, channelType: channel_type };
}

/**
 * Returns whatever record is already known, even when it doesn't ask. The hook is called in either
 * case, with undefined for no question, because React needs the same hooks in every render.
 */
function usePerson(uid: string, asks: boolean, chat?: ChannelRef): ChannelInfo | undefined {
  const person = { channelID: uid, channelType: CHANNEL_TYPE_PERSON };
  useChannelInfo(asks ? person : undefined, { chat });
  return getCurrentImChannelInfo(person);
}

export function ItemContacts({ hit, keyword, isActive = true, onClick }: RowProps<LegacyFriendHit>) {
  const source = contactSourceFields(hit);
  // A hit that names its own source needs no lookup for the space. Its AI badge then depends on a
  // record that is known already.
  const person = usePerson(hit.channel_id, isActive && !hasSource(source));
  return (
    <EntryRow
      picture={<VZAvatar lazy channel={channelOf(hit)} />}
      name={<Snippet text={shownName(hit, keyword)} />}
      marks={
        <>
          <SourceSpace name={sourceSpaceName(source, person?.orgData)} />
          {person?.orgData.robot === 1 && <AiBadge />}
        </>
      }
      onClick={() => onClick(hit)}
    />
  );
}

export function ItemGroup({ hit, keyword, onClick }: RowProps<LegacyChannelHit>) {
  return (
    <EntryRow
      picture={<VZAvatar lazy channel={channelOf(hit)} />}
      name={<Snippet text={shownName(hit, keyword)} />}
      onClick={() => onClick(hit)}
    />
  );
}

export function ItemFile({ hit, isActive = true, onClick }: RowProps<LegacyMessageHit>) {
  const chat = channelOf(hit.channel);
  // The result isn't used here. The call is made so that the sender gets looked up, with the same
  // uid and chat that personName receives next.
  usePerson(hit.from_uid, isActive, chat);
  const sender = personName(hit.from_uid, '', chat);
  // May hold highlight marks. They are shown in the row's name but removed for the icon, because a
  // name such as "plan.<mark>pdf</mark>" would otherwise not end in its plain extension.
  const name = textOf(hit.payload?.name);
  const size = FileHelper.getFileSizeFormat(amountOf(hit.payload?.size));
  // The hit counts in seconds and the formatter gets milliseconds: 1700000000 becomes
  // 1700000000000.
  const time = getTimeStringAutoShort2(hit.timestamp * 1000, true);
  return (
    <EntryRow picture={fileIcon(readMarks(name).text)} name={<Snippet text={name} />} onClick={() => onClick(hit)}>
      <EntryLine quiet>{factsLine(sender, readMarks(shownName(hit.channel)).text, size, time)}</EntryLine>
    </EntryRow>
  );
}

/**
 * Picture and name are those of the conversation; who wrote the message stands in the line below,
 * before the digest.
 */
export function ItemMessage({ hit, isActive = true, onClick }: RowProps<LegacyMessageHit>) {
  // In a chat between two the conversation already says who it is with, so the sender is neither
  // looked up nor shown.
  const isInGroup = hit.channel.channel_type !== CHANNEL_TYPE_PERSON;
  const chat = channelOf(hit.channel);
  const sender = usePerson(hit.from_uid, isActive && isInGroup, chat);
  // If this is empty, the sender's space and the colon are left out along with it.
  const name = personName(hit.from_uid, '', chat);
  return (
    <EntryRow
      picture={<VZAvatar lazy channel={chat} />}
      name={<Snippet text={shownName(hit.channel)} />}
      onClick={() => onClick(hit)}
    >
      <EntryLine>
        {isInGroup && name && (
          <>
            {name}
            <SourceSpace name={sourceSpaceName(senderSourceFields(hit), sender?.orgData)} />
            {': '}
          </>
        )}
        <Snippet text={digestOf(hit)} />
      </EntryLine>
    </EntryRow>
  );
}
