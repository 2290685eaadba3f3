import type { Language } from '../domain/Refusal';
import { isoTime } from '../domain/time';
import type { Service } from '../service';
import { nextNumber } from '../store/table';
import { invite, newMember } from './people';
import { beginRound } from './rounds';
import { type SourceRef, SourceType } from './sources';
import type { SummaryText } from './summariser/summarise';
import { Answer, Mode, type Task, TaskStatus, type TimeRange, Trigger, tasks, Worker } from './tasks';
import { addVersion } from './versions';

export interface NewTask {
  spaceId: string;
  creatorUid: string;
  title: string;
  /** The request in the user's words. */
  topic: string;
  language: Language;
  /** By person unless told otherwise. */
  mode?: number;
  /** Manual unless told otherwise. */
  trigger?: number;
  botUid?: string;
  /** Checked already: see `sourcesIn` and `checkSource`. */
  sources?: SourceRef[];
  range?: TimeRange;
  /** The first chat of the sources unless given. */
  origin?: SourceRef;
  /** What a repetition goes by: the topic unless given. */
  requirement?: string;
  createdAt?: string;
}

function addTask(service: Service, fields: NewTask): Task {
  const { sources = [], mode = Mode.byPerson, createdAt = isoTime(), topic } = fields;
  const creator = { ...newMember(fields.creatorUid, Answer.accepted), answeredAt: createdAt };
  const task: Task = {
    id: nextNumber(service, 'summaryTask'),
    spaceId: fields.spaceId,
    creatorUid: fields.creatorUid,
    botUid: fields.botUid,
    title: fields.title,
    topic,
    requirement: fields.requirement ?? topic,
    language: fields.language,
    mode,
    trigger: fields.trigger ?? Trigger.manual,
    status: TaskStatus.pending,
    sources,
    range: fields.range,
    origin: fields.origin ?? sources.find(({ type }) => type !== SourceType.document),
    createdAt,
    members: mode === Mode.byPerson ? [creator] : [],
    versions: [],
    round: { operation: 'generate', note: topic },
    seen: {},
  };
  tasks(service).set(String(task.id), task);
  return task;
}

/** Creates a task and begins to write it. Participants, whom `invitablePeople` has checked, make it one by person. */
export function createTask(service: Service, fields: NewTask, participants: string[] = []): Task {
  const task = addTask(service, participants.length > 0 ? { ...fields, mode: Mode.byPerson } : fields);
  beginRound(service, task, task.round);
  if (participants.length > 0) invite(service, task, participants);
  return task;
}

/** Creates a task whose text is there already. Its creator has read it. */
export function saveFinishedTask(service: Service, fields: NewTask, text: SummaryText, messageCount: number): Task {
  const task = addTask(service, fields);
  const [creator] = task.members;
  const version = addVersion(service, creator?.versions ?? task.versions, {
    ...task.round,
    text,
    messageCount,
    writtenBy: task.creatorUid,
    writtenAt: task.createdAt,
  });
  if (creator) creator.worker = Worker.finished;
  task.seen[task.creatorUid] = version.id;
  return Object.assign(task, { status: TaskStatus.completed, completedAt: task.createdAt });
}
