import type { Language } from '../domain/Refusal';
import { nameOf } from '../domain/users';
import type { Service } from '../service';
import { rowKey, table } from '../store/table';
import { type Subject, tell } from './eventStreams';
import { firstPieces, PIECES, pieceOf } from './pieces';
import { settingsOf } from './settings';
import { countPassages, readMaterial } from './sources';
import { type SummaryText, summarise } from './summariser/summarise';
import { summariseTeam } from './summariser/teamSummary';
import { findMember, isTeam, type Round, type Task, TaskStatus, Worker } from './tasks';
import { addVersion } from './versions';

interface Written {
  text: SummaryText;
  messageCount: number;
}

/** The writing of one text. It is saved as it goes, so that it goes on after a restart. */
export interface Run extends Subject, Round {
  /** The report goes to the team by itself. */
  submits: boolean;
  fails: boolean;
  /** How many steps are done: first the stages, then the pieces of the text. */
  step: number;
  /** There from the last stage on. */
  written?: Written;
  /** When its next step is due, in milliseconds. */
  nextAt: number;
}

export type Outcome = 'going' | 'written' | { failure: string };

const runs = table<Run>('summaryRuns');

const STAGES = [
  'understand_question',
  'find_relevant_chats',
  'filter_useful_content',
  'analyze_chat_content',
  'generate_summary',
];
const STAGE_OF_FAILURES = 3;

export const NO_MESSAGES: Record<Language, string> = {
  'zh-CN': '该时间段内没有消息。',
  'en-US': 'No messages in this period.',
};
const FAILED: Record<Language, string> = {
  'zh-CN': '生成失败，请重试。',
  'en-US': 'The summary could not be generated. Please try again.',
};

const keyOf = ({ taskId, uid }: Subject) => rowKey(taskId, uid);

export function allRuns(service: Service): Run[] {
  return [...runs(service).values()];
}

export function findRun(service: Service, subject: Subject): Run | undefined {
  return runs(service).get(keyOf(subject));
}

/** Begins to write somebody's report or, without a uid, the task's own text. It takes the place of an earlier run. */
export function startRun(service: Service, task: Task, uid: string, round: Round, submits = false): void {
  const settings = settingsOf(service);
  const run: Run = {
    operation: round.operation,
    note: round.note,
    taskId: task.id,
    uid,
    submits,
    fails: settings.failNext,
    // A team's text is made of reports, so there is nothing to look for.
    step: isTeam(task) && !uid ? STAGES.length : 0,
    nextAt: Date.now() + settings.paceMs,
  };
  settings.failNext = false;
  runs(service).set(keyOf(run), run);
  const member = findMember(task, uid);
  if (member) Object.assign(member, { worker: Worker.waiting, stage: '', submittedAt: undefined });
  tell(service, run, 'start');
}

/** A report that was there before the run stays. */
export function stopRun(service: Service, task: Task, uid: string): void {
  if (!runs(service).delete(keyOf({ taskId: task.id, uid }))) return;
  const member = findMember(task, uid);
  if (member) member.worker = member.versions.length > 0 ? Worker.finished : Worker.failed;
}

/** Takes the next step. With the last one the text is stored and the run is gone. */
export function advanceRun(service: Service, task: Task, run: Run): Outcome {
  const member = findMember(task, run.uid);
  run.nextAt = Date.now() + settingsOf(service).paceMs;
  if (task.status === TaskStatus.pending) task.status = TaskStatus.processing;

  const stage = STAGES[run.step];
  if (stage !== undefined && member) {
    Object.assign(member, { worker: Worker.working, stage });
    tell(service, run, 'stage', { stage });
  }
  if (run.fails && run.step >= STAGE_OF_FAILURES) return failRun(service, task, run, FAILED);
  if (run.step >= STAGES.length - 1) {
    run.written ??= write(service, task, run);
    if (!run.written) return failRun(service, task, run, NO_MESSAGES);
  }

  run.step++;
  const delta = pieceOf(run.written?.text.content ?? '', run.step - STAGES.length);
  if (delta) tell(service, run, 'delta', { delta });
  if (!run.written || run.step < STAGES.length + PIECES) return 'going';

  const { operation, note, written } = run;
  addVersion(service, member?.versions ?? task.versions, {
    operation,
    note,
    writtenBy: run.uid || task.creatorUid,
    ...written,
  });
  stopRun(service, task, run.uid);
  return 'written';
}

function failRun(service: Service, task: Task, run: Run, reason: Record<Language, string>): Outcome {
  stopRun(service, task, run.uid);
  const member = findMember(task, run.uid);
  if (member) member.worker = Worker.failed;
  return { failure: reason[task.language] };
}

export function textSoFar({ written, step }: Run): string {
  return firstPieces(written?.text.content ?? '', step - STAGES.length);
}

function write(service: Service, task: Task, { uid, note }: Run): Written | undefined {
  return isTeam(task) && !uid ? writeForTeam(service, task, note) : writeReport(service, task, uid, note);
}

/** Puts together what the members have submitted. */
export function writeForTeam(service: Service, task: Task, request: string): Written {
  let messageCount = 0;
  const reports = task.members.flatMap(({ uid, submittedAt, versions: [newest] }) => {
    if (!submittedAt || !newest) return [];
    messageCount += newest.messageCount;
    const { content, citations } = newest.text;
    return [{ userId: uid, userName: nameOf(service, uid), content, citations }];
  });
  return { text: summariseTeam(request, task.language, reports), messageCount };
}

/** Without any message there is no report, except in a team, which it would hold up. */
function writeReport(service: Service, task: Task, uid: string, request: string): Written | undefined {
  const reader = uid || task.creatorUid;
  const own = findMember(task, uid)?.sources;
  const material = readMaterial(service, reader, {
    spaceId: task.spaceId,
    creatorUid: own ? reader : task.creatorUid,
    sources: own ?? task.sources,
    range: task.range,
  });
  const messageCount = countPassages(material);
  if (messageCount > 0) return { text: summarise({ request, language: task.language, material }), messageCount };
  if (!isTeam(task)) return undefined;
  const content = NO_MESSAGES[task.language];
  return { text: { title: task.title, abstract: content, content, citations: [], team_citations: [] }, messageCount };
}
