import { untilNothingIsHeld } from '../late/lateCode';
import { whenBack } from './whenBack';

/**
 * For what a session loads only once. A client may start before the network does, so a load that fails is made again
 * at each new IM connection and after each outage, for as long as it is wanted. Never rejects.
 */
export async function loadUntilDone(name: string, load: () => unknown, isWanted = () => true): Promise<void> {
  while (isWanted()) {
    let stop = () => {};
    // Listening starts first, since the service may come up while the failing request is under way.
    const isBack = new Promise<void>((resolve) => {
      stop = whenBack(resolve);
    });
    try {
      await load();
      return;
    } catch (error) {
      console.warn(`[startMain] ${name} failed`, error);
      await isBack;
    } finally {
      stop();
    }
  }
}

/** The same for what nobody looks at before the first screen stands. */
export async function loadLater(...load: Parameters<typeof loadUntilDone>): Promise<void> {
  await untilNothingIsHeld();
  await loadUntilDone(...load);
}
