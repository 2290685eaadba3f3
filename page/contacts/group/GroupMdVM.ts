/*
 * Keeps the typed text of a GROUP.md beside the text last known to be stored; the difference
 * between the two is what counts as unfinished. Loading merges the stored text with input kept
 * from an earlier page, and saving first compares the stored text with the known one, so that a
 * change made elsewhere is noticed. Unmounting drops pending loads but not a running save, whose
 * text is kept in case it fails. Saves are announced through inputSaved to other editors of the
 * same document. Field changes mostly go through #set, which also notifies the page.
 */
import { ZERuv } from '@/framework/app/ZERuv';
import type { ConfirmOptions } from '@/framework/controls/ConfirmDialog';
import { beginDeed } from '@/framework/controls/deed';
import { toast } from '@/framework/controls/toast';
import { utf8Length } from '@/framework/format/utf8Length';
import { inputSaved, KeptInput } from '@/framework/leaving/kept/KeptInput';
import type { UnfinishedWork } from '@/framework/leaving/places';
import { LatestAnswer } from '@/framework/requests/latestAnswer';
import { extractErrorMsg, isNotFound } from '@/framework/rest/normalizeApiError';
import { t } from '@/framework/text/i18n';
import { ProviderListener } from '@/framework/viewModel/providerListener';
import { captureCurrentImConversationSyncContext } from '@/im/model/syncContext';
import { CHANNEL_TYPE_THREAD, parseThreadChannelId } from '@/imClient/channelIds';
import type { Channel } from '@/imClient/records';
import { patchSavedChannelInfo } from '../operations/savedChannelInfo';
import { MAX_BYTES, normalizeGroupMdContent } from './groupMdText';

/** The handbook of a group or a thread. It can't be edited before it is known, or a save would overwrite it unseen. */
export class GroupMdVM extends ProviderListener implements UnfinishedWork {
  readonly name = 'base.leaving.groupMd';
  /**
   * True from the start, so that the empty initial text isn't shown as the document before the
   * first load.
   */
  loading = true;
  loadFailure?: string;
  content = '';
  /** As last loaded or saved. */
  originalContent = '';
  /** 0 without a document. */
  version = 0;
  saving = false;
  /** Takes the page away. */
  readonly drop?: () => void;

  readonly #channel: Channel;
  /**
   * Both texts are kept together. The typed one alone wouldn't tell a later save which stored
   * version it was based on.
   */
  readonly #kept: KeptInput<Pick<GroupMdVM, 'content' | 'originalContent'>>;
  readonly #latest = new LatestAnswer();
  /**
   * Does nothing until mounting replaces it, so unmounting works without it.
   */
  #stopListening = () => {};

  constructor(channel: Channel, drop?: () => void) {
    super();
    this.drop = drop;
    this.#channel = channel;
    this.#kept = new KeptInput('group-md', channel);
  }

  get byteLength(): number {
    return utf8Length(this.content);
  }

  get isOverLimit(): boolean {
    return this.byteLength > MAX_BYTES;
  }

  get isSaving(): boolean {
    return this.saving;
  }

  /**
   * False during a save, which also makes canSave false and so blocks a second save. didUnMount
   * covers that gap by keeping the text.
   */
  isUnfinished(): boolean {
    return !this.saving && this.content !== this.originalContent;
  }

  ask(leave: () => void): ConfirmOptions {
    return {
      title: t('contacts.groupMd.discardTitle'),
      content: t('contacts.groupMd.discardContent'),
      okText: t('contacts.groupMd.discard'),
      okType: 'danger',
      cancelText: t('contacts.groupMd.keepEditing'),
      onOk: leave,
    };
  }

  keep(): void {
    const { content, originalContent } = this;
    this.#kept.keep({ content, originalContent });
  }

  get canSave(): boolean {
    return this.isUnfinished() && !this.isOverLimit;
  }

  override didMount(): void {
    // The page before this one may have closed while it was saving.
    this.#stopListening = inputSaved.add((kept, saved) => {
      // Skips this view model's own saves, and those of other documents, which have another key.
      if (kept === this.#kept || kept.key !== this.#kept.key) return;
      // The typed text isn't touched. If it equals the saved one nothing is left to save,
      // otherwise only the later typing counts as a change.
      this.#set({ originalContent: String(saved) });
      this.renew();
    });
    void this.load();
  }

  override didUnMount(): void {
    // Answers to load() and renew() are ignored from here on. A save runs outside #latest and goes
    // on to its end.
    this.#stopListening();
    this.#latest.drop();
    // The save may still fail.
    if (this.saving) this.keep();
  }

  readonly setContent = (content: string): void => this.#set({ content });

  override renew(): void {
    // A renewal would supersede the running load, and as its handlers don't reset `loading`, the
    // page would stay on its skeleton.
    if (this.loading) return;
    // The texts are compared when the answer arrives, so typing during the request protects the
    // text as well. A failure is passed over, since the page still has a text to show.
    void this.#latest.run(
      () => storedIn(this.#channel),
      // Somebody else's change can wait until a typed text is saved, and is noticed then.
      (stored) => this.content === this.originalContent && this.#set({ ...stored, content: stored.originalContent }),
      () => {},
    );
  }

  readonly load = (): Promise<void> => {
    this.#set({ loading: true, loadFailure: undefined });
    return this.#latest.run(
      () => storedIn(this.#channel),
      (stored) => {
        // Kept input is read and forgotten only once the stored text is known, so a failed load
        // leaves it for the next try.
        const kept = this.#kept.read();
        this.#kept.forget();
        // Kept text that equals the stored one has been saved after all and is no change.
        const typed = kept?.content === stored.originalContent ? undefined : kept;
        // The order of the spreads matters: kept input comes last and overrides both texts. With
        // "Be bold" stored and "Be kind" kept on the base "Be brief", the page shows "Be kind" and
        // still has "Be brief" as its base, so the next save notices the other change.
        this.#set({ loading: false, ...stored, content: stored.originalContent, ...typed });
      },
      (failure) => this.#set({ loading: false, loadFailure: extractErrorMsg(failure) }),
    );
  };

  /** What is typed meanwhile stays, as a change that is not saved yet. */
  readonly save = async (): Promise<void> => {
    if (!this.canSave) return;
    // Taken once, because the field may change during the awaits below.
    const { content } = this;
    // Captured before the first await, to be handed on when the channel's information is patched.
    const isCurrent = captureCurrentImConversationSyncContext();
    const complain = beginDeed('base.groupMd.saveFailed');
    this.#set({ saving: true });
    try {
      const { originalContent } = await storedIn(this.#channel);
      // Two stored texts are acceptable: the one this editor started from, and the very text to be
      // saved, as after a save that got through although its answer was lost. Both are normalised
      // because storedIn normalises its side.
      if (![this.originalContent, content].map(normalizeGroupMdContent).includes(originalContent)) {
        // Whoever saves once more has decided whose text counts.
        this.#set({ originalContent, saving: false });
        return complain(t('contacts.groupMd.changedElsewhere'));
      }
      const reply = await documentOf(this.#channel).save(content);
      // Passes the text that was sent, not the current one, so later typing still differs from the
      // base.
      this.#keepStored(content, reply?.version || 0, isCurrent);
      // The page may have closed, and more have been typed before that.
      if (this.#kept.read() && this.content !== content) this.keep();
      else this.#kept.forget();
      // Handing over its own KeptInput lets this view model's listener recognise and skip the
      // call.
      inputSaved.call(this.#kept, content);
      toast.success(t('base.groupMd.saved'));
    } catch (failure) {
      complain(failure);
    }
    // After a failure both texts are unchanged, so the work counts as unfinished again and can be
    // saved once more.
    this.#set({ saving: false });
  };

  readonly delete = async (): Promise<void> => {
    const complain = beginDeed('base.groupMd.deleteFailed');
    const isCurrent = captureCurrentImConversationSyncContext();
    try {
      // The typed text is cleared only after the server has deleted the document; a failure leaves
      // the page as it was.
      await documentOf(this.#channel).delete();
      this.content = '';
      this.#keepStored('', 0, isCurrent);
      toast.success(t('base.groupMd.deleted'));
    } catch (failure) {
      complain(failure);
    }
  };

  /** The rows of the settings read the document's state from the channel's information. */
  #keepStored(originalContent: string, version: number, isCurrent: () => boolean): void {
    // An answer that was asked for earlier would show the old text again.
    this.#latest.drop();
    this.#set({ originalContent, version });
    // Version 0 stands for no document, so the flag and the number can't contradict each other.
    const has = version > 0;
    const thread = { has_thread_md: has, thread_md_version: version };
    const isThread = this.#channel.channelType === CHANNEL_TYPE_THREAD;
    const orgData = isThread ? thread : { has_group_md: has, group_md_version: version };
    patchSavedChannelInfo(this.#channel, { orgData, thread }, isCurrent);
  }

  /**
   * Assigns several fields before one notification, so listeners don't see a half-finished change.
   */
  #set(change: Partial<GroupMdVM>): void {
    Object.assign(this, change);
    this.notifyListener();
  }
}

/** A document that doesn't exist is empty. */
async function storedIn(channel: Channel): Promise<Pick<GroupMdVM, 'originalContent' | 'version'>> {
  const stored = await documentOf(channel)
    .load()
    .catch((failure: unknown) => {
      // Other failures are passed on. Taken for an empty document, an outage would show a blank
      // text on loading and mislead the comparison in save().
      if (!isNotFound(failure)) throw failure;
    });
  return { originalContent: normalizeGroupMdContent(stored?.content ?? ''), version: stored?.version || 0 };
}

/**
 * Gives groups and threads the same three operations, so the rest needn't tell them apart. A
 * thread's document is addressed by the group number and short id taken from its channel id, a
 * group's by the channel itself.
 */
function documentOf(channel: Channel) {
  const source = ZERuv.dataSource.channelDataSource;
  const thread = channel.channelType === CHANNEL_TYPE_THREAD && parseThreadChannelId(channel.channelID);
  if (!thread) {
    return {
      load: () => source.getGroupMd(channel),
      save: (content: string) => source.updateGroupMd(channel, content),
      delete: () => source.deleteGroupMd(channel),
    };
  }
  const { groupNo, shortId } = thread;
  return {
    load: () => source.getThreadMd(groupNo, shortId),
    save: (content: string) => source.updateThreadMd(groupNo, shortId, content),
    delete: () => source.deleteThreadMd(groupNo, shortId),
  };
}
