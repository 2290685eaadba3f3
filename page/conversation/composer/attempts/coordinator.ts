import { toast } from '@/framework/controls/toast';
import { t } from '@/framework/text/i18n';
import type { Subscriber } from '@/imClient/records';
import type {
  ChatComposerHost,
  ChatComposerSubmitResult,
  ChatSendOutcome,
  ChatSendProgress,
  ChatSendRequest,
  ComposeRecoveryRecord,
  SubmitRejection,
} from '../../contracts';
import { revokePreviews } from '../../recovery/previews';
import { composeRecoveryStore } from '../../recovery/recoveryStore';
import {
  captureSendTarget,
  commonRecoveredTarget,
  type ReplyBar,
  reconcileRecoveredSendTarget,
  restoreSendTargetIfVacant,
} from '../../sending/sendTarget';
import type { ComposerEditor } from '../editor/ComposerEditor';
import type { AttachmentStore } from '../parts/attachmentStore';
import type { EditorComposePart } from '../parts/composeParts';
import { settleChatSendExecution } from '../plan/settleExecution';
import { resolveMentions } from '../text/resolveMentions';
import {
  draftTextOf,
  extractOrderedBlocks,
  MAX_MESSAGE_LENGTH,
  previewTextOf,
  serializeDocument,
} from '../text/serializeEditor';
import { AttemptLedger } from './attemptLedger';
import { type Compose, settleCompose } from './leftovers';

/** What the coordinator works on. */
export interface ComposerParts {
  readonly channelKey: string;
  readonly editor: ComposerEditor;
  readonly attachments: AttachmentStore;
  readonly replyBar: ReplyBar;
  host(): ChatComposerHost;
  /** Those whom a mention in the document can reach. */
  membersFor(document: ComposerEditor['document']): readonly Subscriber[];
  captureParts(document: ComposerEditor['document']): EditorComposePart[];
  isExpanded(): boolean;
  setExpanded(isExpanded: boolean): void;
  send(request: ChatSendRequest, progress: ChatSendProgress): Promise<ChatSendOutcome>;
}

/**
 * A send empties the composer at once and goes out when its turn comes. Whatever does not reach the IM client comes
 * back: into this editor while it stands, else through the recovery store into the next one of the channel.
 */
export class ChatComposerCoordinator {
  readonly attempts = new AttemptLedger();
  readonly #composer: ComposerParts;
  #isRecovering = false;
  #isHeldByReply = false;

  constructor(composer: ComposerParts) {
    this.#composer = composer;
  }

  /** Nothing is awaited between reading the editor and emptying it, or two quick presses would send one text twice. */
  async submit(): Promise<ChatComposerSubmitResult> {
    const { editor, attachments, replyBar, membersFor, host } = this.#composer;
    if (!editor.isMounted) return rejected('editor-not-ready');
    if (editor.plainText.length > MAX_MESSAGE_LENGTH) {
      toast.error(t('base.messageInput.validation.maxLength', { values: { max: MAX_MESSAGE_LENGTH } }));
      return rejected('message-too-long');
    }
    const { document } = editor;
    const parts = this.#captureParts(document);
    if (!parts) return rejected('unsupported-content');
    const members = membersFor(document);
    const editorBlocks = extractOrderedBlocks(document, members, (at) => parts.find(({ node }) => node === at)?.block);
    if (editorBlocks.length === 0 && attachments.top.length === 0) return rejected('empty-compose');

    const sendDraft = host().captureSendDraft();
    const taken = {
      blocks: editor.isEmpty ? [] : (document.content ?? []),
      ...attachments.take(parts.map(({ block }) => block.id)),
      expanded: this.#composer.isExpanded(),
    };
    editor.reset();
    this.#composer.setExpanded(false);
    // The bar is emptied last: recovered content that waited for it enters the editor at once.
    const compose: Compose = { ...taken, sendTarget: captureSendTarget(replyBar) };
    const { inlineAttachments, topAttachments: topFiles, sendTarget } = compose;
    const request = { ...resolveMentions(serializeDocument(document), members), topFiles, editorBlocks, sendTarget };
    const captured = {
      previewText: previewTextOf(document),
      draftText: draftTextOf(document),
      attachments: [...inlineAttachments, ...topFiles],
    };

    const result = this.attempts.enqueue<ChatComposerSubmitResult>(captured, async (attemptId, progress) => {
      const outcome = await this.#send(request, progress);
      const rest = settleCompose(compose, parts, outcome);
      const stranded = rest && !this.#takeBack(rest) ? rest : undefined;
      try {
        host().onSendSettled({ attemptId, outcome, sendDraft, restoreFailed: stranded !== undefined });
      } finally {
        if (stranded) handOff({ ...stranded, channelKey: this.#composer.channelKey, attemptId });
      }
      return { kind: 'attempted', attemptId, outcome, editorConsumed: outcome.editorConsumed };
    });
    host().onEdit();
    return result;
  }

  /** Takes in what the recovery store holds for the channel, now and from now on. Answers how to stop. */
  watchRecoveries(): () => void {
    const { channelKey } = this.#composer;
    const unsubscribe = composeRecoveryStore.subscribe(channelKey, () => this.#recover());
    this.#recover();
    return () => {
      unsubscribe();
      this.#isHeldByReply = false;
      composeRecoveryStore.release(channelKey, this);
    };
  }

  /** Recovered content waits while the bar shows another reply, so each change of the bar is its next chance. */
  onReplyBarChange(): void {
    if (this.#isHeldByReply) this.#recover();
  }

  #captureParts(document: ComposerEditor['document']): EditorComposePart[] | undefined {
    try {
      return this.#composer.captureParts(document);
    } catch (error) {
      console.error('[MessageInput] editor compose part is not sendable', error);
      toast.error(t('base.conversation.message.sendFailed'));
      return undefined;
    }
  }

  async #send(request: ChatSendRequest, progress: ChatSendProgress): Promise<ChatSendOutcome> {
    try {
      return await this.#composer.send(request, progress);
    } catch (error) {
      console.error('[MessageInput] send failed, restoring draft', error);
      toast.error(t('base.conversation.message.sendFailed'));
      return settleChatSendExecution(request, []);
    }
  }

  #takeBack(compose: Compose): boolean {
    if (!this.#composer.editor.isMounted || !this.#putBack(compose)) return false;
    restoreSendTargetIfVacant(this.#composer.replyBar, compose.sendTarget);
    return true;
  }

  #putBack({ blocks, inlineAttachments, topAttachments, expanded }: Compose): boolean {
    try {
      this.#composer.editor.restoreBlocks(blocks);
    } catch (error) {
      console.error('[MessageInput] compose could not be put back', error);
      return false;
    }
    this.#composer.attachments.restore(inlineAttachments, topAttachments);
    if (expanded) this.#composer.setExpanded(true);
    return true;
  }

  #recover(): void {
    // Its own steps change both the store and the reply bar.
    if (this.#isRecovering) return;
    this.#isRecovering = true;
    try {
      const { channelKey, replyBar, editor, host } = this.#composer;
      const records = composeRecoveryStore.claim(channelKey, this);
      this.#isHeldByReply =
        records.length > 0 && !reconcileRecoveredSendTarget(replyBar, commonRecoveredTarget(records));
      const attemptIds = this.#isHeldByReply ? [] : records.filter((record) => this.#putBack(record)).map(idOf);
      if (attemptIds.length === 0) return;
      const draftText = draftTextOf(editor.document);
      composeRecoveryStore.consume(channelKey, this, attemptIds, draftText);
      host().onRecovered(draftText);
    } finally {
      this.#isRecovering = false;
    }
  }
}

const idOf = ({ attemptId }: ComposeRecoveryRecord) => attemptId;

function rejected(reason: SubmitRejection): ChatComposerSubmitResult {
  return { kind: 'rejected', editorConsumed: false, reason };
}

function handOff(record: ComposeRecoveryRecord): void {
  if (composeRecoveryStore.add(record)) return;
  revokePreviews([...record.inlineAttachments, ...record.topAttachments]);
  toast.error(t('base.messageInput.send.restoreFailed'));
}
