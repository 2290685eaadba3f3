import { whenBack } from '../im/whenBack';
import { type Examined, lookAtPicture } from './lookAtPicture';
import type { Refusal } from './Picture';

interface Known {
  /** Who shows it, and hears what each look at it has found. */
  readonly users: Set<(examined: Examined) => void>;
  examined?: Examined;
  /** How often it was away. */
  tries: number;
  /** How often only those who showed it found that it can't be drawn. */
  failures: number;
  stopWaiting?: () => void;
  /** Ends what still loads, and gives back what it holds. */
  readonly ending: AbortController;
}

/** Pictures that nobody shows at present, so that a row which scrolls back has its own at once. */
const MAX_UNUSED = 300;
const MAX_UNUSED_BYTES = 64 * 1024 ** 2;

/** Where nothing is drawn, nothing can take long. */
const isDrawing = typeof Path2D === 'function';

/** By address, the one used last at the end. */
const known = new Map<string, Known>();
let isForgetting = false;

export function knownPicture(address: string): Examined | undefined {
  return known.get(address)?.examined ?? (isDrawing || !address ? undefined : { kind: 'bitmap', src: address });
}

/** Looks at a stranger's picture, once for all who show it. The answer holds until the signal. */
export function examinePicture(address: string, until: AbortSignal): Promise<Examined> {
  return new Promise((resolve) => followPicture(address, until, resolve));
}

/** The same for who stays: a picture that didn't arrive is looked at again until it has. */
export function followPicture(address: string, until: AbortSignal, onExamined: (examined: Examined) => void): void {
  until.throwIfAborted();
  const entry = known.get(address) ?? examine(address);
  entry.users.add(onExamined);
  if (entry.examined) onExamined(entry.examined);
  until.addEventListener('abort', () => {
    entry.users.delete(onExamined);
    known.delete(address);
    known.set(address, entry);
    forgetSoon();
  });
}

/** For what only an element or a frame can find out. It names what it was told about the picture. */
export function noteFailure(address: string, examined: Examined, kind: 'away' | Refusal = 'away'): void {
  const entry = known.get(address);
  // All who show it may say the same.
  if (entry?.examined !== examined) return;
  // Each further look would change the height of its row.
  const isBroken = entry.failures++ > 0 && kind === 'away';
  settle(address, entry, isBroken ? { kind: 'broken', isUnclear: true } : { kind });
}

/** For "Retry". All who show the picture wait for what this look finds. */
export function lookAgain(address: string): void {
  const entry = known.get(address);
  if (!entry?.examined || !mayChange(entry.examined)) return;
  entry.stopWaiting?.();
  entry.examined = undefined;
  look(address, entry);
}

/** Whether another look may find more. */
const mayChange = ({ kind }: Examined) => kind === 'away' || kind === 'broken' || kind === 'hidden';

function examine(address: string): Known {
  const entry: Known = { users: new Set(), tries: 0, failures: 0, ending: new AbortController() };
  entry.ending.signal.addEventListener('abort', () => entry.stopWaiting?.());
  known.set(address, entry);
  look(address, entry);
  return entry;
}

function look(address: string, entry: Known): void {
  const { signal } = entry.ending;
  if (!isDrawing) {
    settle(address, entry, { kind: 'bitmap', src: address });
    return;
  }
  const before = entry.examined;
  void lookAtPicture(address, signal).then((examined) => {
    // "Retry" has begun another look, which may be done.
    if (signal.aborted || entry.examined !== before) return;
    // One more look at a hidden picture is enough: it may have been a proxy that hid it. A frame goes on showing it.
    if (entry.examined?.kind === 'hidden' && (examined.kind === 'hidden' || examined.kind === 'away')) return;
    settle(address, entry, examined);
  });
}

function settle(address: string, entry: Known, examined: Examined): void {
  entry.stopWaiting?.();
  entry.examined = examined;
  for (const tell of entry.users) tell(examined);
  if (!mayChange(examined)) return;
  // Who has answered isn't asked again before the next outage.
  entry.stopWaiting = whenBack(() => look(address, entry), examined.kind === 'away' ? entry.tries++ : undefined);
}

/** Many rows go at once, and others may show their pictures in the same moment. */
function forgetSoon(): void {
  if (isForgetting) return;
  isForgetting = true;
  queueMicrotask(() => {
    isForgetting = false;
    forgetUnused();
  });
}

function forgetUnused(): void {
  let [count, bytes] = [0, 0];
  for (const [address, { users, examined, failures, ending }] of [...known].reverse()) {
    if (users.size > 0) continue;
    if (examined && !mayChange(examined) && failures === 0) {
      bytes += 'held' in examined ? (examined.held ?? 0) : 0;
      if (++count <= MAX_UNUSED && bytes <= MAX_UNUSED_BYTES) continue;
    }
    known.delete(address);
    ending.abort();
  }
}
