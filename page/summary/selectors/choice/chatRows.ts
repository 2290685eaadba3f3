import { type NamedRecord, namesOf } from '@/im/channels/channelName';
import { isGroupManagerOrOwner } from '@/im/model/roles';
import { followKeyOf } from '@/im/sidebar/sidebarRecords';
import type { ChatCandidate } from '../../service/records';
import { channelOfChat } from '../../service/sources';

export type ChatTab = 'followed' | 'recent' | 'group' | 'direct';
export type MemberTab = 'all' | 'managers' | 'normal';

/** With the record of a person, who may have further names there. */
export type NamedChat = ChatCandidate & Pick<NamedRecord, 'orgData'>;

/** People are listed as the direct chats with them. */
export interface ChoiceRow {
  chat: ChatCandidate;
  /** A thread that stands under its group. */
  isNested: boolean;
}

/** The chats on offer, and where the user's sidebar has them. */
export interface ChatDirectory {
  chats: readonly ChatCandidate[];
  /** By `chatKeyOf`. */
  followed: ReadonlySet<string>;
  /** The time of the last message, by `chatKeyOf`. */
  recent: ReadonlyMap<string, number>;
}

/** The sidebar's own key for a chat. */
const chatKeyOf = (chat: ChatCandidate) => followKeyOf(channelOfChat(chat));

const flatRow = (chat: ChatCandidate): ChoiceRow => ({ chat, isNested: false });

function nameFilter(keyword: string): (chat: NamedChat) => boolean {
  const wanted = keyword.trim().toLowerCase();
  const namesOfChat = ({ chat_id, chat_type, name, orgData }: NamedChat) =>
    chat_type === 'direct' ? namesOf({ uid: chat_id, name, orgData }) : [name];
  return (chat) => namesOfChat(chat).some((name) => name.toLowerCase().includes(wanted));
}

export function listChats({ chats, followed, recent }: ChatDirectory, tab: ChatTab, keyword: string): ChoiceRow[] {
  const isWanted = nameFilter(keyword);
  switch (tab) {
    case 'direct':
      return chats.filter((chat) => chat.chat_type === 'direct' && isWanted(chat)).map(flatRow);
    case 'recent': {
      const timeOf = (chat: ChatCandidate) => recent.get(chatKeyOf(chat)) ?? 0;
      const listed = chats.filter((chat) => recent.has(chatKeyOf(chat)) && isWanted(chat));
      return listed.toSorted((a, b) => timeOf(b) - timeOf(a)).map(flatRow);
    }
    case 'followed':
      return nestThreads(
        chats.filter((chat) => followed.has(chatKeyOf(chat))),
        isWanted,
      );
    case 'group':
      return nestThreads(
        chats.filter((chat) => chat.chat_type !== 'direct'),
        isWanted,
      );
  }
}

/** Each group with its threads, then what has no place under a group. A group's name finds all of its threads too. */
function nestThreads(chats: readonly ChatCandidate[], isWanted: (chat: ChatCandidate) => boolean): ChoiceRow[] {
  const groups = chats.filter(({ chat_type }) => chat_type === 'group');
  const threadsOf = new Map<string, ChatCandidate[]>(groups.map(({ chat_id }) => [chat_id, []]));
  const orphans: ChatCandidate[] = [];
  for (const thread of chats.filter(({ chat_type }) => chat_type === 'thread')) {
    (threadsOf.get(thread.parent_group_no ?? '') ?? orphans).push(thread);
  }

  const nested = groups.flatMap((group) => {
    const threads = threadsOf.get(group.chat_id) ?? [];
    const shown = isWanted(group) ? threads : threads.filter(isWanted);
    if (shown.length === 0 && !isWanted(group)) return [];
    return [flatRow(group), ...shown.map((chat) => ({ chat, isNested: true }))];
  });
  const directs = chats.filter(({ chat_type }) => chat_type === 'direct');
  return [...nested, ...[...orphans, ...directs].filter(isWanted).map(flatRow)];
}

export function listMembers(
  members: readonly ChatCandidate[],
  roles: ReadonlyMap<string, number>,
  tab: MemberTab,
  keyword: string,
): ChoiceRow[] {
  const isWanted = nameFilter(keyword);
  const isInTab = ({ chat_id }: ChatCandidate) =>
    tab === 'all' || isGroupManagerOrOwner(roles.get(chat_id)) === (tab === 'managers');
  return members.filter((member) => isInTab(member) && isWanted(member)).map(flatRow);
}
