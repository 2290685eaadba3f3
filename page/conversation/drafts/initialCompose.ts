/*
 * Puts a text and files into the composer in that order, sends them if asked to, and turns
 * refusals and thrown errors into a failed outcome with a reason. A composer that already holds
 * something is left untouched.
 */
import type { ChatComposerContext } from '../contracts';
import type { InitialCompose, InitialComposeState } from '../conversationProps';
import { addPendingAttachments } from '../sending/pendingFiles';

interface Outcome {
  state: InitialComposeState;
  reason?: string;
}

/** Writes a host's request into an empty composer. No outcome when the request stopped being wanted meanwhile. */
export async function applyInitialCompose(
  { text, files = [], autoSend }: InitialCompose,
  composer: ChatComposerContext,
  write: (text: string) => void,
  isWanted: () => boolean,
): Promise<Outcome | undefined> {
  const failed = (reason: string): Outcome => ({ state: 'failed', reason });
  if (composer.text().trim() || composer.getAttachmentFiles().length > 0) return failed('draft-conflict');
  try {
    write(text);
    const refusal = files.length > 0 && (await addPendingAttachments(composer, files));
    if (refusal) return failed(refusal);
    // Adding files takes time, in which the view may close or the request lapse, so this is
    // checked before sending.
    if (!composer.isLive || !isWanted()) return undefined;
    if (!autoSend) return { state: 'prepared' };
    const result = await composer.send();
    if (result.kind === 'rejected') return failed(result.reason);
    // A send that isn't rejected still fails if it left the editor's content in place.
    return result.editorConsumed ? { state: 'sent' } : failed('send-attempt-failed');
  } catch (error) {
    return failed(error instanceof Error ? error.message : 'compose-failed');
  }
}
