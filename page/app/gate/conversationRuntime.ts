import { subscribeBus } from '@/framework/app/bus';
import { ZERuv } from '@/framework/app/ZERuv';

interface RetainedStore {
  /** Answers the release. */
  retain(): () => void;
}

/**
 * Holds the conversation store exactly while a session exists, so that unread counts and alerts work whichever menu
 * is open. Answers how to stop.
 */
export function startBrowserConversationRuntime(currentStore: () => RetainedStore): () => void {
  const { loginInfo } = ZERuv;
  let release: (() => void) | undefined;
  let stopped = false;
  let retaining = false;

  const isWanted = () => !stopped && loginInfo.isLogined();

  function synchronise(): void {
    // Starting the store can itself change the session, and so call this again.
    if (retaining) return;
    if (isWanted() && !release) {
      retaining = true;
      try {
        release = currentStore().retain();
      } finally {
        retaining = false;
      }
    }
    if (isWanted()) return;
    const held = release;
    release = undefined;
    held?.();
  }

  function stop(): void {
    stopped = true;
    stopListening();
    synchronise();
  }

  const stopListening = subscribeBus('vz:auth-state-changed', synchronise);
  try {
    synchronise();
  } catch (error) {
    stop();
    throw error;
  }
  return stop;
}
