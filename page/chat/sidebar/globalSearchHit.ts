import { UserService } from '@/contacts/profile/userService';
import { ZERuv } from '@/framework/app/ZERuv';
import { downloadFile } from '@/framework/download/download';
import { captureCurrentImConversationSyncContext } from '@/im/model/syncContext';
import { CHANNEL_TYPE_PERSON } from '@/imClient/channelIds';
import { textOf } from '@/imClient/contents';
import { Channel } from '@/imClient/records';
import { resolveFileUrl } from '@/messages/files/fileUrls';
import type { HitOfKind } from '@/search/global/globalSearchParam';
import { readMarks } from '@/search/results/highlights';
import type { LegacyChannelHit } from '@/search/service/legacyRecords';

const channelOf = ({ channel_id, channel_type }: LegacyChannelHit) => new Channel(channel_id, channel_type);

/** Opens what the search of everything has found, and closes the search. `isWanted` is asked after a wait. */
export async function handleGlobalSearchClick(
  [hit, kind]: HitOfKind,
  close: () => void,
  isWanted: () => boolean,
): Promise<void> {
  if (kind === 'contacts' && hit.channel_type === CHANNEL_TYPE_PERSON)
    return openPerson(channelOf(hit), close, isWanted);
  close();
  if (kind === 'message') {
    const options = { fromSearch: true, initLocateMessageSeq: hit.message_seq };
    ZERuv.endpoints.showConversation(channelOf(hit.channel), options);
  } else if (kind === 'file') {
    const url = resolveFileUrl(textOf(hit.payload?.url));
    if (url) await downloadFile(url, readMarks(textOf(hit.payload?.name)).text || 'file');
  } else {
    ZERuv.endpoints.showConversation(channelOf(hit), { fromSearch: true });
  }
}

/** A friend's chat, anybody else's profile. The user's own opens above the search. */
async function openPerson(person: Channel, close: () => void, isWanted: () => boolean): Promise<void> {
  const showProfile = () => ZERuv.shared.baseContext?.showUserInfo(person.channelID, person);
  if (person.channelID === ZERuv.loginInfo.uid) return showProfile();

  const isCurrent = captureCurrentImConversationSyncContext();
  const user = await UserService.getUserProfile(person.channelID).catch(() => undefined);
  if (!isCurrent() || !isWanted()) return;
  close();
  if (user?.follow === 1) ZERuv.endpoints.showConversation(person, { fromSearch: true });
  else showProfile();
}
