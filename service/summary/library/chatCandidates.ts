/*
 * Answers which rooms a caller may pick for a summary. The caller's rooms are narrowed to the
 * space, cleared of disbanded groups and, unless asked for, archived threads, then sorted by their
 * latest message and turned into records. The keyword is tested last because the name it is
 * compared with is worked out only in the record.
 */
import { presentMembers } from '../../domain/groups';
import { channelFields, nameOfRoom, peerOf, type Room, roomsOf, standsInSpace } from '../../domain/rooms';
import { ThreadStatus } from '../../domain/threads';
import { users } from '../../domain/users';
import type { Call } from '../../http/api';
import { keywordIn } from '../../http/requestParts';
import type { Service } from '../../service';
import type { SummaryApi } from '../envelope';

/** The chats that the caller can summarise in this space, the liveliest first. */
export function candidateRoutes(api: SummaryApi): void {
  api.get('summary-chat-candidates', ({ service, uid, spaceId, query }: Call) => {
    const [isWanted, withArchived] = [keywordIn(query), query.optionalFlag('include_archived') === 1];
    // The id of the last message stands for how recent a room is. A room without messages counts
    // as 0 and so sinks to the end.
    const newest = ({ key }: Room) => Number(service.store.messages.room(key).messages.at(-1)?.id ?? 0);
    return roomsOf(service, uid)
      .filter((room) => standsInSpace(room, uid, spaceId))
      .filter((room) => room.kind === 'direct' || !room.group.disbanded)
      .filter((room) => withArchived || !isArchived(room))
      .sort((a, b) => newest(b) - newest(a))
      .map((room) => candidateRecord(service, room, uid))
      .filter(({ name }) => isWanted(name));
  });
}

const isArchived = (room: Room) => room.kind === 'thread' && room.thread.status === ThreadStatus.archived;

/**
 * Spreading `false` adds nothing, so the thread and bot fields are absent from other kinds rather
 * than null. `member_count` is there for each kind, but null unless it is a group.
 */
function candidateRecord(service: Service, room: Room, uid: string) {
  return {
    chat_id: channelFields(room, uid).channel_id,
    chat_type: room.kind,
    name: nameOfRoom(service, room, uid),
    member_count: room.kind === 'group' ? presentMembers(room.group).length : null,
    ...(room.kind === 'thread' && { parent_group_no: room.group.no, is_archived: isArchived(room) }),
    ...(room.kind === 'direct' && { is_bot: users(service).get(peerOf(room, uid))?.robot === true }),
  };
}
