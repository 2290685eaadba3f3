/*
 * Serves the texts of a task to readers and takes their changes. One set of routes is registered
 * for two kinds of text, and each kind says how its versions are read and how they are opened for
 * a change. Restoring, editing and refining all end in change, which opens the text again and puts
 * a new version on top. The streams either follow a run that is writing or play back a refinement
 * piece by piece.
 */
import type { Call } from '../http/api';
import { RefusalCode, refusal, type SummaryApi } from './envelope';
import { type EventStream, streamEvents } from './eventStreams';
import { PIECES, pieceOf } from './pieces';
import { ownTaskIn, requireEnded, taskIn } from './requestedTask';
import { getFinishedReport, getReport, passOnChange } from './rounds';
import { findRun, textSoFar } from './runs';
import { pause } from './settings';
import { refine } from './summariser/refine';
import { abstractOf } from './summariser/summarise';
import { resultRecord, versionList } from './taskRecords';
import {
  findMember,
  isActive,
  KEPT_VERSIONS,
  Mode,
  mainVersions,
  type Task,
  TaskStatus,
  type Version,
  Worker,
} from './tasks';
import { addVersion, getVersion, type NewVersion, requireNewest } from './versions';

const MAX_FEEDBACK_LENGTH = 2000;

/** The two kinds of text: the task's own, which is its creator's to change, and a person's report. */
interface TextKind {
  /** Before the names of its routes. */
  prefix: string;
  /**
   * The lists that read and open give are the task's own arrays, not copies: change adds to them
   * in place.
   */
  read(call: Call): Version[];
  /** For a change, which is refused while the text is being written. */
  open(call: Call): { task: Task; versions: Version[] };
}

const TASK_TEXT: TextKind = {
  prefix: '',
  read: (call) => taskIn(call).versions,
  open(call) {
    const task = requireEnded(ownTaskIn(call));
    return { task, versions: task.versions };
  },
};

const REPORT: TextKind = {
  prefix: 'personal-',
  read: (call) => getReport(taskIn(call), call.uid).versions,
  open(call) {
    const task = taskIn(call);
    return { task, versions: getFinishedReport(call.service, task, call.uid).versions };
  },
};

/** The texts of a task: how they grow, their versions, and what people change in them. */
export function textRoutes(api: SummaryApi): void {
  api.get('summaries/:id/stream', followText);
  for (const kind of [TASK_TEXT, REPORT]) {
    // The prefix sits directly before the last part, giving "summaries/:id/versions" for the task
    // and "summaries/:id/personal-versions" for a report.
    const path = `summaries/:id/${kind.prefix}`;
    api.get(`${path}versions`, (call) => versionList(kind.read(call), call.query.count('limit', KEPT_VERSIONS)));
    api.get(`${path}versions/:resultId`, (call) => resultRecord(getVersion(kind.read(call), call.param('resultId'))));
    api.post(`${path}versions/:resultId/restore`, (call) => {
      const { versions } = kind.open(call);
      const { id, text, messageCount } = getVersion(versions, call.param('resultId'));
      // Restoring adds a copy on top instead of moving the old version. With numbers 5, 4 and 3
      // kept, restoring 3 writes number 6 and leaves 6, 5 and 4, so the version named by parentId
      // may itself be gone.
      change(call, kind, { operation: 'restore', parentId: id, text, messageCount });
    });
    api.post(`${path}refine/stream`, (call) => refineText(call, kind));
  }

  api.put('summaries/:id/edit', (call) => {
    requireNewest(TASK_TEXT.open(call).versions, call.body.count('base_result_id'));
    edit(call, TASK_TEXT);
  });
  api.put('summaries/:id/personal-edit', (call) => edit(call, REPORT));
  api.put('summaries/:id/personal-draft', (call) => {
    // This check is all that sets a draft apart from personal-edit: once the report is submitted,
    // a draft is refused as a conflict.
    if (getReport(taskIn(call), call.uid).submittedAt)
      throw refusal(RefusalCode.conflict, '个人总结已提交', 'This report was submitted already.');
    edit(call, REPORT);
  });
}

/** Adds a version to the text, and answers what readers need of it. */
function change(call: Call, kind: TextKind, fields: Omit<NewVersion, 'writtenBy'>) {
  const { service, uid } = call;
  const { task, versions } = kind.open(call);
  const version = addVersion(service, versions, { ...fields, writtenBy: uid });
  // Compares the arrays themselves. For somebody who works alone the report is the main text, so
  // the writer has seen the new version; a team member's report is another array and marks
  // nothing.
  if (mainVersions(task) === versions) task.seen[uid] = version.id;
  if (kind === REPORT) passOnChange(service, task, getReport(task, uid));
  return { ...resultRecord(version), version_id: version.id };
}

function edit(call: Call, kind: TextKind): void {
  const content = call.body.optionalText('content') ?? '';
  const [newest] = kind.open(call).versions;
  if (!newest || !content.trim()) throw refusal(RefusalCode.invalid, '总结内容不能为空', 'A summary cannot be empty.');
  // Other fields of the newest text are carried over, and the abstract is made anew so that it
  // fits the content. The content is stored untrimmed; trimming serves only the test for
  // emptiness.
  const text = { ...newest.text, content, abstract: abstractOf(content) };
  change(call, kind, { operation: 'manual_edit', text, messageCount: newest.messageCount });
}

/** The changed text is stored with its last event: of a stream that breaks off nothing stays. */
function refineText(call: Call, kind: TextKind): Response {
  const { service, body } = call;
  const feedback = body.text('feedback', MAX_FEEDBACK_LENGTH).trim();
  const { task, versions } = kind.open(call);
  // When base_version is absent, requireNewest falls back to the newest number, so only the id
  // decides.
  const base = requireNewest(versions, body.count('base_result_id'), body.optionalCount('base_version'));
  // The whole text is ready before the stream opens; the loop below only hands it out in pieces.
  const text = refine(base.text, feedback, task.language);

  return streamEvents(call, async (stream) => {
    for (let piece = 1; piece <= PIECES; piece++) {
      await pause(service, stream.ended);
      stream.send('delta', { delta: pieceOf(text.content, piece) });
    }
    await pause(service, stream.ended);
    // Others may have changed the text during the pauses. Opening it again refuses one that is
    // being written, and the second comparison keeps this result from landing on top of a version
    // it wasn't based on.
    requireNewest(kind.open(call).versions, base.id);
    const result = change(call, kind, { operation: 'refine', note: feedback, text, messageCount: base.messageCount });
    // Saved before "done" is sent, so a reader who is told of the new version finds it stored.
    service.store.save();
    stream.send('done', result);
    stream.end();
  });
}

/** The text of a report or of the task, as it grows. One that isn't begun yet is waited for. */
function followText(call: Call): Response {
  const { service, uid, query } = call;
  const task = taskIn(call);
  // A scope in the query wins; otherwise a task by person follows the caller's report and one by
  // chat the task's own text.
  const isReport = (query.optionalText('scope') ?? (task.mode === Mode.byPerson ? 'personal' : 'team')) === 'personal';
  const report = isReport ? findMember(task, uid) : undefined;
  const subject = { taskId: task.id, uid: isReport ? uid : '' };

  // Brings a new reader up to date. With a run under way it sends the text so far and leaves the
  // stream open for the rest; otherwise it sends the newest version and closes.
  function catchUp(stream: EventStream): void {
    const run = findRun(service, subject);
    if (run) {
      stream.send('start', {});
      stream.send('snapshot', { content: textSoFar(run) });
      if (report?.stage) stream.send('stage', { stage: report.stage });
      return;
    }
    const isWritten = isReport ? report?.worker === Worker.finished : task.status === TaskStatus.completed;
    // Nothing is written and no run exists, but the task is still active, for instance waiting for
    // answers. The stream stays open and silent.
    if (!isWritten && isActive(task)) return;
    const [newest] = (isReport ? report?.versions : task.versions) ?? [];
    stream.send('snapshot', { content: newest?.text.content ?? '' });
    // A finished report ends with "done" even while the task goes on for others. A failed or
    // cancelled task still shows its newest text, if there is one, before the error.
    if (isWritten) stream.send('done', {});
    else stream.send('error', { message: task.failure ?? '' });
    stream.end();
  }
  return streamEvents(call, catchUp, subject);
}
