import type { WayOut } from '@/framework/leaving/places';
import type { TextKey } from '@/framework/text/i18n';
import type { ComposerMode } from '../composing';
import type { MailMessage } from '../gateway/records';
import { getMessageText } from '../messageText';
import type { FileGap } from './MailFiles';

/** What the user types. The three lists of addresses are texts until the mail goes out. */
export interface ComposerTexts {
  to: string;
  cc: string;
  bcc: string;
  subject: string;
  body: string;
}

/** Why the attachments can be neither saved nor sent. */
export type AttachmentObstacle = FileGap | 'incomplete';

/** The message of the error, or else the text. */
export interface ComposerFailure {
  fallback: TextKey;
  error?: unknown;
}

export type LeavingQuestion = 'attachments' | 'save' | 'discard';

/** The gateway takes the recipients of a reply from its source. */
export function hasRecipients(mode: ComposerMode): boolean {
  return mode !== 'reply' && mode !== 'reply-all';
}

/** Of an answer or a forwarded mail the gateway knows the subject, and neither can be stored as a draft. */
export function isWholeMail(mode: ComposerMode): boolean {
  return mode === 'new' || mode === 'edit-draft';
}

export function initialTexts(mode: ComposerMode, source?: MailMessage): ComposerTexts {
  const subject = source?.subject ?? '';
  if (mode !== 'edit-draft' || !source) return { to: '', cc: '', bcc: '', subject, body: '' };
  const [to, cc, bcc] = [source.to, source.cc, source.bcc].map((addresses = []) => addresses.join(', '));
  return { to: to ?? '', cc: cc ?? '', bcc: bcc ?? '', subject, body: getMessageText(source) };
}

export function hasComposerChanges(texts: ComposerTexts, initial: ComposerTexts): boolean {
  return (Object.keys(initial) as (keyof ComposerTexts)[]).some((field) => texts[field] !== initial[field]);
}

interface ComposerState {
  mode: ComposerMode;
  obstacle?: AttachmentObstacle;
  hasChanged: boolean;
  /** The draft may have gone out already, so it can only be sent again as it is. */
  isLocked: boolean;
}

/** What to ask before the composer closes. Nothing when nothing is lost. */
export function questionBeforeLeaving(state: ComposerState, way: WayOut): LeavingQuestion | undefined {
  const { mode, obstacle, hasChanged, isLocked } = state;
  if (obstacle) return 'attachments';
  if (!hasChanged) return undefined;
  const canSave = mode === 'new' || (mode === 'edit-draft' && way !== 'close' && !isLocked);
  return canSave ? 'save' : 'discard';
}
