import type { Service } from '../service';
import { playAbsentPeople } from './absentPeople';
import { streamsOpen } from './eventStreams';
import { work } from './rounds';
import { allRuns, findRun, type Run } from './runs';
import { runDueSchedules } from './schedules';
import { settingsOf } from './settings';
import { findTask, type Task } from './tasks';

const BEAT_MS = 50;

/**
 * Does all that happens by itself. What is due follows from the stored state alone, so neither a restart nor another
 * pace needs any care.
 */
export function startHeartbeat(service: Service): () => void {
  const timer = setInterval(() => {
    const now = Date.now();
    if (!settingsOf(service).hold) for (const run of allRuns(service)) workOn(service, run);
    playAbsentPeople(service, now);
    runDueSchedules(service, now);
  }, BEAT_MS);
  return () => {
    clearInterval(timer);
    for (const stream of streamsOpen(service)) stream.end();
  };
}

/** Takes all steps that are due, which without a pause between them is the whole run. */
function workOn(service: Service, run: Run): void {
  while (run.nextAt <= Date.now() && findRun(service, run) === run) takeStep(service, run);
}

/** Writes all texts of a task that are begun, without any pause. */
export function finishRuns(service: Service, { id }: Task): void {
  const going = () => allRuns(service).find((run) => run.taskId === id);
  for (let run = going(); run; run = going()) takeStep(service, run);
}

export function takeStep(service: Service, run: Run): void {
  const task = findTask(service, run.taskId);
  if (task) work(service, task, run);
}
