import { generateUUID } from '@/framework/app/deviceIdentity';
import { ZERuv } from '@/framework/app/ZERuv';
import { KeptInput } from '@/framework/leaving/kept/KeptInput';
import { keptDraftKeys } from '@/framework/leaving/kept/keptDrafts';
import type { ComposerProps } from '../composing';
import type { StoredDraft } from '../drafts';
import type { ComposerTexts } from './composerRules';
import type { FileChanges } from './MailFiles';

interface KeptMail {
  texts: ComposerTexts;
  changes: FileChanges;
  /** What the mail is to replace. Somebody may have changed that meanwhile. */
  draft: StoredDraft;
  /** It was on its way, and nobody has heard how that ended. */
  mayBeSent: boolean;
}

const kindOf = (mailboxId: string, ...mail: unknown[]) => ['mail', mailboxId, ...mail].join(':');

/** A mail from that mailbox waits for a composer. */
export function hasKeptMail(mailboxId: string): boolean {
  return keptDraftKeys(ZERuv.loginInfo.uid).some((key) => key.startsWith(kindOf(mailboxId, '')));
}

/** What was typed and attached, for the next composer of the same mail. */
export class KeptTexts extends KeptInput<KeptMail> {
  constructor({ mode, mailboxContextId, source }: ComposerProps) {
    super(kindOf(mailboxContextId, mode, source?.id));
  }

  /** Another window may be writing one too. After the program was killed, both come back to the first window. */
  protected override chooseKey(place: string): string {
    return keptDraftKeys(ZERuv.loginInfo.uid).find((key) => key.startsWith(place)) ?? place + generateUUID();
  }
}
