import { ImClient } from '@/imClient/ImClient';

let runtime: ImClient | undefined;

/** The page's one IM client. Ask for it at each use rather than keeping it: tests replace it. */
export function currentImRuntime(): ImClient {
  runtime ??= new ImClient();
  return runtime;
}

/** Disconnects the present client. Without a successor, the next use makes a fresh one. */
export function replaceImRuntime(successor?: ImClient): void {
  runtime?.disconnect();
  runtime = successor;
}
