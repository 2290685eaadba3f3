import { beginDeed, type Complain } from '@/framework/controls/deed';
import { t } from '@/framework/text/i18n';
import type { Subscriber } from '@/imClient/records';
import type {
  ChatComposerHost,
  ChatComposerSubmitResult,
  ChatSendOutcome,
  ChatSendProgress,
  ChatSendRequest,
  ComposeRecoveryRecord,
  ComposerTopAttachment,
  SubmitRejection,
} from '../../contracts';
import { composeRecoveryStore } from '../../recovery/recoveryStore';
import { beginSending, type ReportFailure, SEND_FAILED } from '../../sending/sendHandler';
import {
  captureSendTarget,
  commonRecoveredTarget,
  type ReplyState,
  reconcileRecoveredSendTarget,
} from '../../sending/sendTarget';
import type { ComposerEditor } from '../editor/ComposerEditor';
import type { AttachmentStore } from '../parts/attachmentStore';
import type { EditorComposePart } from '../parts/composeParts';
import { withArrivals } from '../parts/standIn';
import { settleChatSendExecution } from '../plan/settleExecution';
import { resolveMentions } from '../text/resolveMentions';
import {
  draftTextOf,
  extractOrderedBlocks,
  MAX_MESSAGE_LENGTH,
  previewTextOf,
  serializeDocument,
} from '../text/serializeEditor';
import { type AttemptLedger, ledgerOf } from './attemptLedger';
import { type Compose, settleCompose } from './leftovers';

/** What the coordinator works on. */
export interface ComposerParts {
  readonly channelKey: string;
  readonly editor: ComposerEditor;
  readonly attachments: AttachmentStore;
  readonly reply: ReplyState;
  host(): ChatComposerHost;
  /** Those whom a mention in the document can reach. */
  membersFor(document: ComposerEditor['document']): readonly Subscriber[];
  captureParts(document: ComposerEditor['document']): EditorComposePart[];
  isExpanded(): boolean;
  setExpanded(isExpanded: boolean): void;
  /** A large video is worth waiting for, but the composer is free for the next message meanwhile. */
  whenReady(files: readonly ComposerTopAttachment[]): Promise<void>;
  send(request: ChatSendRequest, progress: ChatSendProgress, reportFailure: ReportFailure): Promise<ChatSendOutcome>;
}

/**
 * A send empties the composer at once and goes out when its turn comes. Whatever does not reach the IM client comes
 * back: into this editor while it stands, else through the recovery store into the next one of the channel.
 */
export class ChatComposerCoordinator {
  readonly attempts: AttemptLedger;
  readonly #composer: ComposerParts;
  #isRecovering = false;
  #isHeldByReply = false;

  constructor(composer: ComposerParts) {
    this.#composer = composer;
    this.attempts = ledgerOf(composer.channelKey);
  }

  /** Nothing is awaited between reading the editor and emptying it, or two quick presses would send one text twice. */
  async submit(): Promise<ChatComposerSubmitResult> {
    const { channelKey, editor, attachments, reply, membersFor, host } = this.#composer;
    if (!editor.isMounted) return rejected('editor-not-ready');
    const complain = beginDeed(SEND_FAILED, channelKey);
    if (editor.plainText.length > MAX_MESSAGE_LENGTH) {
      complain(t('base.messageInput.validation.maxLength', { values: { max: MAX_MESSAGE_LENGTH } }));
      return rejected('message-too-long');
    }
    const { document } = editor;
    const parts = this.#captureParts(document, complain);
    if (!parts) return rejected('unsupported-content');
    const members = membersFor(document);
    const editorBlocks = extractOrderedBlocks(document, members, (at) => parts.find(({ node }) => node === at)?.block);
    if (editorBlocks.length === 0 && attachments.top.length === 0) return rejected('empty-compose');

    const taken = {
      blocks: editor.isEmpty ? [] : (document.content ?? []),
      ...attachments.take(parts.map(({ block }) => block.id)),
      expanded: this.#composer.isExpanded(),
    };
    editor.reset();
    this.#composer.setExpanded(false);
    // The bar is emptied last: recovered content that waited for it enters the editor at once.
    const compose: Compose = { ...taken, sendTarget: captureSendTarget(reply) };
    const { inlineAttachments, topAttachments: topFiles, sendTarget } = compose;
    const request = { ...resolveMentions(serializeDocument(document), members), topFiles, editorBlocks, sendTarget };
    const captured = {
      previewText: previewTextOf(document),
      draftText: draftTextOf(document),
      attachments: [...inlineAttachments, ...topFiles],
      origin: this,
    };

    const reportFailure = beginSending(channelKey, captured.attachments);
    const ready = this.#composer.whenReady(topFiles);
    const result = this.attempts.enqueue<ChatComposerSubmitResult>(captured, async (attemptId, progress) => {
      await ready;
      const outcome = await this.#send(request, progress, reportFailure);
      const rest = settleCompose(compose, parts, outcome);
      if (rest && !this.#takeBack(rest)) {
        const draftText = draftTextOf({ type: 'doc', content: rest.blocks });
        composeRecoveryStore.add({ ...rest, draftText, channelKey, attemptId });
      }
      return { kind: 'attempted', attemptId, outcome, editorConsumed: outcome.editorConsumed };
    });
    host().onEdit();
    return result.then((settled) => {
      host().onSendSettled(settled.editorConsumed);
      return settled;
    });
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

  #captureParts(document: ComposerEditor['document'], complain: Complain): EditorComposePart[] | undefined {
    try {
      return this.#composer.captureParts(document);
    } catch (error) {
      console.error('[MessageInput] editor compose part is not sendable', error);
      complain();
      return undefined;
    }
  }

  async #send(
    request: ChatSendRequest,
    progress: ChatSendProgress,
    reportFailure: ReportFailure,
  ): Promise<ChatSendOutcome> {
    try {
      return await this.#composer.send(await withArrivals(request), progress, reportFailure);
    } catch (error) {
      console.error('[MessageInput] send failed, restoring draft', error);
      reportFailure(error);
      return settleChatSendExecution(request, []);
    }
  }

  /** Not while another reply is chosen: it would become a part of that answer. */
  #takeBack(compose: Compose): boolean {
    const { editor, reply } = this.#composer;
    return editor.isMounted && reconcileRecoveredSendTarget(reply, compose.sendTarget) && this.#putBack(compose);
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
      const { channelKey, reply, host } = this.#composer;
      const records = composeRecoveryStore.claim(channelKey, this);
      this.#isHeldByReply = records.length > 0 && !reconcileRecoveredSendTarget(reply, commonRecoveredTarget(records));
      const attemptIds = this.#isHeldByReply ? [] : records.filter((record) => this.#putBack(record)).map(idOf);
      if (attemptIds.length === 0) return;
      composeRecoveryStore.consume(attemptIds);
      host().onRecovered();
    } finally {
      this.#isRecovering = false;
    }
  }
}

const idOf = ({ attemptId }: ComposeRecoveryRecord) => attemptId;

function rejected(reason: SubmitRejection): ChatComposerSubmitResult {
  return { kind: 'rejected', editorConsumed: false, reason };
}
