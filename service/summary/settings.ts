import { setTimeout as sleep } from 'node:timers/promises';
import type { Service } from '../service';
import { table } from '../store/table';

/** What tests change of the service's pace and luck. A reset brings these values back. */
export interface Settings {
  /** Between two steps of what is written, of which a report has fifteen. */
  paceMs: number;
  /** All writing stands still. */
  hold: boolean;
  /** The next run to begin fails. */
  failNext: boolean;
  /** The next stream breaks off after so many events. */
  cutStreamAfter?: number;
  /** People who aren't signed in accept invitations and submit their reports. */
  samplePeopleAnswer: boolean;
}

const HOLD_CHECK_MS = 50;

const rows = table<Settings>('summarySettings', { saved: false });

export function settingsOf(service: Service): Settings {
  const settings = rows(service).get('') ?? { paceMs: 200, hold: false, failNext: false, samplePeopleAnswer: true };
  rows(service).set('', settings);
  return settings;
}

/** The wait between two pieces of a stream. Throws when the signal aborts. */
export async function pause(service: Service, signal: AbortSignal): Promise<void> {
  await sleep(settingsOf(service).paceMs, undefined, { signal });
  while (settingsOf(service).hold) await sleep(HOLD_CHECK_MS, undefined, { signal });
}
