import { peopleIn, type Room, roomOfKey } from '../../domain/rooms';
import { randomId } from '../../domain/secrets';
import { isInSpace } from '../../domain/spaces';
import { ContentType } from '../../im/protocol';
import type { Service } from '../../service';
import type { Payload } from '../../store/MessageLog';
import { table } from '../../store/table';
import { RefusalCode, refusal, type SummaryApi } from '../envelope';
import { sourceRecord } from '../sources';
import { withoutMarkers } from '../summariser/summarise';
import { findTask, mainVersions, maySee, type Task, taskNumber } from '../tasks';

/** A copy of a summary as it was when somebody shared it, for the people of one chat. */
interface Share {
  id: string;
  roomKey: string;
  snapshot: {
    task_id: number;
    space_id: string;
    title: string;
    content: string;
    source_name: string;
    participant_count: number;
    message_count: number;
    time_range_start: string | null;
    time_range_end: string | null;
  };
}

const shares = table<Share>('summaryShares');

/** Copies a finished summary for a chat, by default with its own text. Returns the card that shows it there. */
export function shareSummary(
  service: Service,
  task: Task,
  room: Room,
  { id = randomId(), content }: { id?: string; content?: string } = {},
): Payload {
  const [newest] = mainVersions(task);
  if (!newest) throw refusal(RefusalCode.nothingToSave, '总结尚未生成', 'There is nothing to share yet.');
  const names = task.sources.map((source) => sourceRecord(service, task, task.creatorUid, source).source_name);
  const snapshot = {
    task_id: task.id,
    space_id: task.spaceId,
    title: task.title,
    content: content ?? withoutMarkers(newest.text),
    source_name: names.join(', '),
    participant_count: task.members.length,
    message_count: newest.messageCount,
    time_range_start: task.range?.start ?? null,
    time_range_end: task.range?.end ?? null,
  };
  shares(service).set(id, { id, roomKey: room.key, snapshot });
  const { content: _content, message_count, ...facts } = snapshot;
  return {
    ...facts,
    type: ContentType.summaryCard,
    schema_version: 1,
    share_id: id,
    task_no: taskNumber(task),
    source_count: names.length,
    total_msg_count: message_count,
    summary_mode: task.mode,
    preview: newest.text.abstract,
  };
}

export function shareRoutes(api: SummaryApi): void {
  // Whatever space the client names: a card can be forwarded, but only the chat that it went to may read on.
  api.anySpace.get('summary-shares/:id', ({ service, uid, param }) => {
    const share = shares(service).get(param('id'));
    const room = share && roomOfKey(service, share.roomKey);
    if (!room) throw refusal(RefusalCode.notFound, '分享不存在', 'This share does not exist.');
    if (!peopleIn(room).includes(uid))
      throw refusal(RefusalCode.forbidden, '没有权限查看该分享', 'This was not shared with you.');
    const task = findTask(service, share.snapshot.task_id);
    const source_accessible = task !== undefined && maySee(task, uid) && isInSpace(service, task.spaceId, uid);
    return { source_accessible, snapshot: share.snapshot };
  });
}
