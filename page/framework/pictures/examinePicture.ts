import { type Examined, lookAtPicture } from './lookAtPicture';

interface Known {
  users: number;
  examining: Promise<Examined>;
  examined?: Examined;
  /** Ends what still loads, and gives back what it holds. */
  ending: AbortController;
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
  if (!address) return undefined;
  return isDrawing ? known.get(address)?.examined : { kind: 'bitmap', src: address };
}

/** Looks at a stranger's picture, once for all who show it. The answer holds until the signal. */
export async function examinePicture(address: string, until: AbortSignal): Promise<Examined> {
  if (!isDrawing) return { kind: 'bitmap', src: address };
  until.throwIfAborted();
  const entry = known.get(address) ?? examine(address);
  entry.users++;
  until.addEventListener('abort', () => {
    entry.users--;
    known.delete(address);
    known.set(address, entry);
    forgetSoon();
  });
  return entry.examining;
}

function examine(address: string): Known {
  const ending = new AbortController();
  const entry: Known = { users: 0, examining: lookAtPicture(address, ending.signal), ending };
  known.set(address, entry);
  void entry.examining.then((examined) => {
    entry.examined = examined;
  });
  return entry;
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
  for (const [address, { users, examined, ending }] of [...known].reverse()) {
    if (users > 0) continue;
    // Another look at the others may find more.
    if (examined && examined.kind !== 'broken' && examined.kind !== 'hidden') {
      bytes += 'held' in examined ? (examined.held ?? 0) : 0;
      if (++count <= MAX_UNUSED && bytes <= MAX_UNUSED_BYTES) continue;
    }
    known.delete(address);
    ending.abort();
  }
}
