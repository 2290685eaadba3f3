import { KeptInput } from '@/conversation/drafts/KeptInput';
import { keptDraftKeys } from '@/conversation/drafts/keptDrafts';
import { generateUUID } from '@/framework/app/deviceIdentity';
import { ZERuv } from '@/framework/app/ZERuv';
import type { ComposerProps } from '../composing';
import type { MailComposerAttachment, MailFiles } from './attachments';
import type { ComposerTexts } from './composerRules';

/** With their contents, which are too large to be stored and so last no longer than the page. */
const wholeFiles = new Map<string, MailFiles>();

interface KeptMail {
  texts: ComposerTexts;
  /** What the mail is to replace. Somebody may have changed that meanwhile. */
  draft: { id: string; version?: number };
  stored: string;
  files?: MailFiles;
  /** It was on its way, and nobody has heard how that ended. */
  mayBeSent: boolean;
}

/** What was typed and attached, for the next composer of the same mail. */
export class KeptTexts extends KeptInput<KeptMail> {
  constructor({ mode, mailboxContextId, source }: ComposerProps) {
    super(['mail', mailboxContextId, mode, source?.id].join(':'));
  }

  /** Another window may be writing one too. After the program was killed, both come back to the first window. */
  protected override chooseKey(place: string): string {
    return keptDraftKeys(ZERuv.loginInfo.uid).find((key) => key.startsWith(place)) ?? place + generateUUID();
  }

  /** Only for as long as the page lives. */
  get wholeFiles(): MailFiles | undefined {
    return this.read() && wholeFiles.get(this.key);
  }

  override keep(mail: KeptMail & { files: MailFiles }): void {
    const { attachments, initial } = mail.files;
    wholeFiles.set(this.key, mail.files);
    super.keep({
      ...mail,
      files: { attachments: attachments.map(withoutContent), initial: initial.map(withoutContent) },
    });
  }

  override forget(): void {
    wholeFiles.delete(this.key);
    super.forget();
  }
}

function withoutContent({ id, filename, contentType, size }: MailComposerAttachment): MailComposerAttachment {
  return { id, filename, contentType, size, content: '', isLost: true };
}
