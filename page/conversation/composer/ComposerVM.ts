import type { JSONContent } from '@tiptap/core';
import { Zoz } from '@/framework/analytics/zoz';
import { ZERuv } from '@/framework/app/ZERuv';
import { beginDeed } from '@/framework/controls/deed';
import { belongsToInputMethod } from '@/framework/controls/inputMethod';
import { getCurrentImChannelInfo } from '@/framework/im/currentImChannels';
import { ProviderListener } from '@/framework/viewModel/providerListener';
import type { MentionDropdownItem } from '@/im/message/mentionPicker';
import { canBeRead } from '@/im/upload/upload';
import { CHANNEL_TYPE_PERSON } from '@/imClient/channelIds';
import { isRecent } from '@/imClient/clock';
import type { Subscriber } from '@/imClient/records';
import { RichTextImagePlaceholder } from '@/messages/text/richTextContent';
import type { DictationField } from '@/voice/controls/placement';
import type {
  AddedMention,
  Attachment,
  AttachmentSource,
  ChatComposerContext,
  ChatComposerSubmitResult,
  PendingDraft,
} from '../contracts';
import { createChatTransport } from '../sending/chatTransport';
import { addPendingAttachments } from '../sending/pendingFiles';
import { sendCompose } from '../sending/sendHandler';
import type { ComposeAttempt } from './attempts/attemptLedger';
import { ChatComposerCoordinator } from './attempts/coordinator';
import type { ChatComposerProps } from './composerProps';
import { ComposerEditor } from './editor/ComposerEditor';
import { dictationFieldOf } from './editor/dictation';
import { decideComposerKeyboard } from './editor/keyboard';
import { createPasteProps } from './editor/pasteProps';
import { type ChatComposerExtensions, createDefaultChatComposerExtensions } from './extensions';
import { attachmentNodeOf } from './parts/attachmentNode';
import { AttachmentStore } from './parts/attachmentStore';
import { captureComposeParts } from './parts/composeParts';
import { isImageFile, isVideoFile } from './parts/fileKinds';
import { isThere } from './parts/standIn';
import { botCommandsOf } from './suggestions/botCommands';
import { createEmojiSuggestionExtension, type EmojiSuggestItem } from './suggestions/emojiSuggestion';
import { createMentionExtension } from './suggestions/mentionSuggestion';
import { SlashMenu } from './suggestions/slashMenu';
import { SuggestionList } from './suggestions/suggestionList';
import { contentOfDraft, holdDocument } from './text/heldDocuments';
import { mentionNode, textNodes, textToInlineContent } from './text/inlineNodes';
import { mentionedIn } from './text/resolveMentions';
import { draftTextOf } from './text/serializeEditor';
import { VideoPreparation } from './videoPreparation';

/** How long after a key of a phone the editor may report it as Enter. */
const KEY_BECOMES_ENTER_MS = 500;
/** How long after its opening a group's members may keep Enter from sending a half-typed name. They may fail to load. */
const AWAIT_MEMBERS_MS = 10_000;

/** Page-wide, since an attachment can come back into another composer than the one it left. */
let lastAttachmentNo = 0;

function attachmentOf(file: File): Attachment {
  return { id: `attachment-${Date.now()}-${++lastAttachmentNo}`, file, previewUrl: previewOf(file) };
}

function previewOf(file: File): string | undefined {
  return isImageFile(file) && isThere(file) ? URL.createObjectURL(file) : undefined;
}

/** The composer of one conversation: its editor, its files, its suggestions and its sends. */
export class ComposerVM extends ProviderListener implements ChatComposerContext {
  readonly extensions: ChatComposerExtensions;
  readonly attachments = new AttachmentStore((id, file) => this.#onArrival(id, file));
  readonly mentionList = new SuggestionList<MentionDropdownItem>();
  readonly emojiList = new SuggestionList<EmojiSuggestItem>();
  readonly slashMenu: SlashMenu;
  readonly dictationField: DictationField;
  isExpanded = false;
  /** As last drawn, so that a keystroke which leaves it as it is draws nothing. */
  isEmpty = true;
  readonly #props: () => ChatComposerProps;
  readonly #editor: ComposerEditor;
  readonly #coordinator: ChatComposerCoordinator;
  readonly #videos = new VideoPreparation(this.attachments);
  #lastKeyAt = 0;
  #awaitsMembers = true;

  constructor(props: () => ChatComposerProps) {
    super();
    const { conversation, channelKey, extensions = createDefaultChatComposerExtensions() } = props();
    const transport = createChatTransport(conversation, channelKey, extensions.operations);
    this.#props = props;
    this.extensions = extensions;
    this.#editor = this.#createEditor();
    this.dictationField = dictationFieldOf(this.#editor, () => this.#members);
    this.slashMenu = new SlashMenu(this.#editor, () => botCommandsOf(getCurrentImChannelInfo(conversation.channel)));
    this.#coordinator = new ChatComposerCoordinator({
      channelKey,
      editor: this.#editor,
      attachments: this.attachments,
      reply: conversation,
      host: () => props().host,
      membersFor: (document) => this.#membersFor(document),
      captureParts: (document) => this.#captureParts(document),
      isExpanded: () => this.isExpanded,
      setExpanded: (isExpanded) => this.#setExpanded(isExpanded),
      whenReady: (files) => this.#videos.whenCompressed(files),
      send: (request, progress, reportFailure) => sendCompose(request, transport, progress, reportFailure),
    });
    for (const part of [this.attachments, ...this.#lists]) {
      part.addListener(() => this.notifyListener());
    }
  }

  /** Makes the element the text field. Answers the unmount, after which queued sends still go out. */
  mount(field: HTMLElement): () => void {
    const { conversation, autoFocus = true, onContext } = this.#props();
    const unmountEditor = this.#editor.mount(field);
    onContext?.(this);
    const stopRecovering = this.#coordinator.watchRecoveries();
    const stopFollowing = conversation.addListener(() => this.#coordinator.onReplyBarChange());
    const stopShowing = this.#coordinator.attempts.addListener(() => this.notifyListener());
    if (autoFocus) this.focus();
    // Far from the service, somebody may be mentioned before the members are there.
    void conversation.ensureSubscribersLoaded(AWAIT_MEMBERS_MS).then(() => {
      this.#awaitsMembers = false;
      this.mentionList.lookAgain?.();
    });
    void conversation.ensureSubscribersLoaded(60_000).then(() => this.mentionList.lookAgain?.());
    return () => {
      stopFollowing();
      stopShowing();
      stopRecovering();
      holdDocument(this.#props().channelKey, this.#editor.document);
      unmountEditor();
      // In development React mounts again at once, and the files have to be there for it.
      queueMicrotask(() => this.isLive || this.#letGo());
    };
  }

  // What the view draws

  get sending(): readonly ComposeAttempt[] {
    return this.#coordinator.attempts.preEnqueue;
  }

  get openList() {
    return this.#lists.find(({ offer }) => offer);
  }

  toggleExpanded(): void {
    if (!this.isExpanded) Zoz.shared.track('input_expanded');
    this.#setExpanded(!this.isExpanded);
    this.focus();
  }

  removeAttachment(id: string): void {
    this.attachments.removeTop(id);
    this.focus();
  }

  // The context

  get isLive(): boolean {
    return this.#editor.isMounted;
  }

  text(): string {
    return draftTextOf(this.#editor.document);
  }

  focus(): void {
    this.#editor.focus();
  }

  collapse(): void {
    this.#setExpanded(false);
  }

  insertText(text: string): void {
    this.#insert(textToInlineContent(text));
  }

  insertContent(content: string | readonly JSONContent[]): void {
    this.#editor.moveCaretToEnd();
    this.#editor.insert(typeof content === 'string' ? textToInlineContent(content) : content);
  }

  addMention(uid: string, label: string): AddedMention | undefined {
    if (!label) return undefined;
    const nodes = [mentionNode(uid, label), ...textNodes(' ')];
    this.#insert(nodes);
    const to = this.#editor.state.selection.from;
    return { from: to - nodes.length, to, document: JSON.stringify(this.#editor.document) };
  }

  takeBackMention({ document, ...place }: AddedMention): void {
    if (JSON.stringify(this.#editor.document) !== document) return;
    // In a field without the focus the browser's caret would stay behind, and the next words begin there.
    this.focus();
    this.#editor.replace(place, []);
  }

  restoreDraft(text: string): void {
    this.#editor.reset(contentOfDraft(this.#props().channelKey, text));
  }

  clear(): void {
    this.#editor.reset();
    this.attachments.clear();
    this.#props().host.onEdit();
  }

  /** A pasted picture stands in the text, where the caret is; every other file waits above it. */
  async addAttachment(files: readonly File[], source: AttachmentSource = 'upload'): Promise<void> {
    if (!this.isLive) return;
    for (const file of files) {
      if (source === 'paste' && isImageFile(file)) this.#editor.insert([attachmentNodeOf(this.#addInline(file))]);
      else {
        const attachment = attachmentOf(file);
        this.attachments.appendTop(attachment);
        this.#prepareVideo(attachment);
      }
    }
    await this.#removeOutdated(files);
  }

  #addInline(file: File): Attachment {
    const attachment = attachmentOf(file);
    this.attachments.addInline(attachment);
    return attachment;
  }

  #prepareVideo(attachment: Attachment): void {
    if (!isImageFile(attachment.file) && isVideoFile(attachment.file)) this.#videos.start(attachment);
  }

  /** A picture that could not be had leaves its placeholder. Whoever asked for a file tells of it. */
  #onArrival(id: string, file: File | undefined): void {
    const place = this.#inlineAttachments().find((attachment) => attachment.id === id)?.place;
    if (place !== undefined) {
      const nodes = file ? [attachmentNodeOf(this.#addInline(file))] : textNodes(RichTextImagePlaceholder);
      this.#editor.exchange(place, nodes);
    } else if (file) {
      this.attachments.updateTop(id, { file, previewUrl: previewOf(file) });
      this.#prepareVideo({ id, file });
    } else this.attachments.removeTop(id);
  }

  getAttachmentFiles(): File[] {
    return [...this.#inlineAttachments(), ...this.attachments.top].map(({ file }) => file);
  }

  /** With their places in the text. */
  #inlineAttachments() {
    const found = new Map<string, number>();
    this.#editor.state.doc.descendants(
      ({ type, attrs }, place) => void (type.name === 'attachment' && found.set(attrs.id, place)),
    );
    return [...found].flatMap(([id, place]) => {
      const attachment = this.attachments.inline(id);
      return attachment ? { ...attachment, place } : [];
    });
  }

  /** What an earlier composer of this chat began is its own to keep as a draft. */
  get #ownSending() {
    return this.sending.filter(({ origin }) => origin === this.#coordinator);
  }

  sendingFiles(): File[] {
    return this.#ownSending.flatMap(({ attachments }) => attachments.map(({ file }) => file));
  }

  send(): Promise<ChatComposerSubmitResult> {
    return this.#coordinator.submit();
  }

  pendingPreEnqueueDrafts(): PendingDraft[] {
    return this.#ownSending.map(({ attemptId, draftText }) => ({ attemptId, draftText }));
  }

  pendingPreEnqueueCount(): number {
    return this.#ownSending.length;
  }

  // The editor

  get #lists() {
    return [this.slashMenu, this.mentionList, this.emojiList];
  }

  get #members(): Subscriber[] {
    return this.#props().conversation.subscribers.filter(({ uid }) => uid !== ZERuv.loginInfo.uid);
  }

  /** Unless all members are known, a mention stands as it was written, or it would alert nobody. */
  #membersFor(document: JSONContent): Subscriber[] {
    const isComplete = this.#props().conversation.knowsAllSubscribers;
    return isComplete ? this.#members : [...this.#members, ...mentionedIn(document)];
  }

  #createEditor(): ComposerEditor {
    const members = () => this.#members;
    const includeBroadcastMentions = this.#props().conversation.channel.channelType !== CHANNEL_TYPE_PERSON;
    const pasteProps = createPasteProps(
      {
        members,
        insert: (nodes) => this.#editor.insert(nodes),
        addFiles: (files) => this.#addPasted(files),
      },
      { find: (id) => this.attachments.inline(id), add: (file) => this.#addInline(file) },
    );
    return new ComposerEditor({
      extensions: [
        ...this.extensions.editorExtensions,
        createMentionExtension(this.mentionList, {
          members,
          awaitsMembers: () => this.#awaitsMembers,
          includeBroadcastMentions,
        }),
        createEmojiSuggestionExtension(this.emojiList),
      ],
      editorProps: {
        ...pasteProps,
        handleDOMEvents: {
          keydown: (_view, event) => {
            this.#lastKeyAt = Date.now();
            return belongsToInputMethod(event);
          },
          // The browser selects text better than the editor library, but knows neither mentions nor whole lines.
          mousedown: (_view, press) => {
            this.#editor.notePress();
            if (press.detail > 2 || (press.target as Element).closest('[contenteditable="false"]')) return false;
            this.#editor.admitStart(press);
            return true;
          },
        },
        handleTripleClick: (_view, place) => this.#editor.selectLineAt(place),
        handleKeyDown: (_view, event) => this.#onKey(event),
      },
      onChange: (isEdit) => this.#onChange(isEdit),
      onBlur: () => {
        this.openList?.close();
        this.mentionList.lookAgain = undefined;
      },
    });
  }

  #onChange(isEdit: boolean): void {
    if (isEdit) {
      this.slashMenu.followText();
      this.#props().host.onEdit();
    } else this.slashMenu.close();
    if (this.isEmpty === this.#editor.isEmpty) return;
    this.isEmpty = !this.isEmpty;
    this.notifyListener();
  }

  #onKey(event: KeyboardEvent): boolean {
    // The editor takes any new line for Enter, also one that a browser extension puts there, and makes the event itself.
    const isMadeUp = event.key === 'Enter' && !(event instanceof KeyboardEvent);
    if (isMadeUp && !isRecent(this.#lastKeyAt, KEY_BECOMES_ENTER_MS)) return true;
    const { slashMenu, mentionList, emojiList } = this;
    const decision = decideComposerKeyboard(event, {
      slashItemCount: slashMenu.offer?.items.length,
      isSuggesting: Boolean(mentionList.offer ?? emojiList.offer),
    });
    if (decision === 'pass') return false;
    event.stopPropagation();
    // A key that is held longer than it took to close something isn't meant for the message.
    if (decision === 'send' && event.repeat) return true;
    if (decision === 'send') this.send().catch((error) => console.error('[MessageInput] send rejected', error));
    else if (decision === 'alt-enter') this.#props().onAltEnter?.();
    else if (decision === 'select-slash') slashMenu.choose();
    else if (decision === 'close-slash') slashMenu.close();
    else slashMenu.move(decision === 'slash-up' ? -1 : 1);
    return true;
  }

  #insert(nodes: readonly JSONContent[]): void {
    this.#editor.insert(nodes);
    this.focus();
  }

  async #addPasted(files: File[]): Promise<void> {
    const complain = beginDeed('base.conversation.upload.failed');
    const refusal = await addPendingAttachments(this, files, 'paste');
    if (refusal) complain(refusal);
  }

  /** A file that was changed on the disk can only be attached anew, and then takes the place of the unreadable one. */
  async #removeOutdated(added: readonly File[]): Promise<void> {
    const earlier = this.getAttachmentFiles().filter((file) => !added.includes(file));
    const files = earlier.filter(({ name }) => added.some((file) => file.name === name));
    const readable = await Promise.all(files.map(canBeRead));
    const isOutdated = ({ file }: { file: File }) => readable[files.indexOf(file)] === false;
    for (const { id } of this.attachments.top.filter(isOutdated)) this.attachments.removeTop(id);
    for (const { place } of this.#inlineAttachments().filter(isOutdated).reverse()) {
      this.#editor.replace({ from: place, to: place + 1 }, []);
    }
  }

  #captureParts(document: JSONContent) {
    const inlineFile = (id: string) => this.attachments.inline(id)?.file;
    return captureComposeParts(document, this.extensions.composeParts, { inlineFile });
  }

  #setExpanded(isExpanded: boolean): void {
    if (isExpanded === this.isExpanded) return;
    this.isExpanded = isExpanded;
    this.notifyListener();
    this.#props().onExpandChange?.(isExpanded);
  }

  /** The view may stay, as when its group is disbanded, and then needs its room back. */
  #letGo(): void {
    this.attachments.clear();
    this.#setExpanded(false);
  }
}
