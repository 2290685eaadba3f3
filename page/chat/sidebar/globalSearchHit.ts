import { UserService } from '@/contacts/profile/userService';
import { ZERuv } from '@/framework/app/ZERuv';
import { downloadFile } from '@/framework/download/download';
import { isSafeUrl } from '@/framework/format/security';
import { captureCurrentImConversationSyncContext } from '@/im/model/syncContext';
import { CHANNEL_TYPE_PERSON } from '@/imClient/channelIds';
import { Channel } from '@/imClient/records';

interface HitChannel {
  channel_id: string;
  channel_type: number;
}

type HitOfKind =
  | [hit: HitChannel, kind: 'contacts' | 'group']
  | [hit: { channel: HitChannel; message_seq: number }, kind: 'message']
  | [hit: { payload?: { url?: string; name?: string } }, kind: 'file'];

declare module '@/framework/registry/slots' {
  interface GlobalSearchParam {
    onClick(...hit: HitOfKind): void;
    hideModal(): void;
  }
}

const channelOf = ({ channel_id, channel_type }: HitChannel) => new Channel(channel_id, channel_type);

/** Opens what the search of everything has found, and closes the search. */
export async function handleGlobalSearchClick([hit, kind]: HitOfKind, close: () => void): Promise<void> {
  if (kind === 'contacts' && hit.channel_type === CHANNEL_TYPE_PERSON) return openPerson(channelOf(hit), close);
  close();
  if (kind === 'message') {
    const options = { fromSearch: true, initLocateMessageSeq: hit.message_seq };
    ZERuv.endpoints.showConversation(channelOf(hit.channel), options);
  } else if (kind === 'file') {
    const url = hit.payload?.url && ZERuv.dataSource.commonDataSource.getFileURL(hit.payload.url);
    if (url && isSafeUrl(url)) await downloadFile(url, hit.payload?.name || 'file');
  } else {
    ZERuv.endpoints.showConversation(channelOf(hit), { fromSearch: true });
  }
}

/** A friend's chat, anybody else's profile. The user's own opens above the search. */
async function openPerson(person: Channel, close: () => void): Promise<void> {
  const showProfile = () => ZERuv.shared.baseContext?.showUserInfo(person.channelID, person);
  if (person.channelID === ZERuv.loginInfo.uid) return showProfile();

  const isCurrent = captureCurrentImConversationSyncContext();
  const user = await UserService.getUserProfile(person.channelID).catch(() => undefined);
  if (!isCurrent()) return;
  close();
  if (user?.follow === 1) ZERuv.endpoints.showConversation(person, { fromSearch: true });
  else showProfile();
}
