/*
 * Holds the state behind a bot's profile dialog and carries out what the user does there. Each
 * patch replaces the state record and notifies the listener. Mounting subscribes to friendship and
 * conversation events and starts the load, which fills in the profile and, for the creator, the
 * report status. Changes to the remark, description, application and avatar go through one runner,
 * which guards them with busy flags, merges their result into the state and tells the outcome.
 * Unmounting ends the subscriptions and drops a running load, but a change under way goes on to
 * its end.
 */
import { canvasToPngFile, isAvatarFileTooLarge } from '@/contacts/profile/avatar/avatarFile';
import { cacheRemark } from '@/contacts/profile/cachedRemark';
import { UserService } from '@/contacts/profile/userService';
import { Zoz } from '@/framework/analytics/zoz';
import { subscribeBus } from '@/framework/app/bus';
import { ZERuv } from '@/framework/app/ZERuv';
import { beginDeed } from '@/framework/controls/deed';
import { toast } from '@/framework/controls/toast';
import { cutText } from '@/framework/format/cutText';
import { type DictationTarget, type TextRange, withTranscription } from '@/framework/format/dictatedText';
import { fetchCurrentImChannelInfo, getCurrentImChannelInfo } from '@/framework/im/currentImChannels';
import { currentImRuntime } from '@/framework/im/currentImRuntime';
import { KeptInput } from '@/framework/leaving/kept/KeptInput';
import { LatestAnswer } from '@/framework/requests/latestAnswer';
import { type TextKey, t } from '@/framework/text/i18n';
import { debounce } from '@/framework/timing/debounce';
import { ProviderListener } from '@/framework/viewModel/providerListener';
import { captureCurrentImConversationSyncContext } from '@/im/model/syncContext';
import { CHANNEL_TYPE_PERSON } from '@/imClient/channelIds';
import { Channel } from '@/imClient/records';
import { AgentCardService } from '../agent/agentCardService';
import { BotManageService } from '../manage/botManageService';
import { type BotProfile, stripBotDetailDisplayName, toBotProfile } from './botProfile';

export const MAX_DESCRIPTION_LENGTH = 200;

const CROPPED_AVATAR_NAME = 'botAvatarPicture.png';
const AVATAR_FAILED = 'base.botDetail.avatarUploadFailed';
/** The time that a bot gets to accept an application. */
const ACCEPT_WITHIN_MS = 500;

/** An editor is open for as long as it has a draft. */
interface BotDetailState {
  /** Absent while it loads. */
  profile?: BotProfile;
  /** Whether the bot's agent reports its machine. Only the creator learns it. */
  reported?: boolean;
  /**
   * For each draft, undefined means that its editor is closed, while an empty string is an open
   * editor without text.
   */
  remarkDraft?: string;
  descriptionDraft?: string;
  applyDraft?: string;
  /**
   * The crop dialog is open for as long as this is set.
   */
  avatarFile?: File;
  dialog?: 'manage' | 'agent';
  savingRemark?: boolean;
  savingDescription?: boolean;
  applying?: boolean;
  uploadingAvatar?: boolean;
}

type BusyFlag = 'savingRemark' | 'savingDescription' | 'applying' | 'uploadingAvatar';

/** One bot's profile, for one opening of its dialog. */
export class BotDetailVM extends ProviderListener {
  readonly uid: string;
  readonly channel: Channel;
  state: BotDetailState = {};
  readonly keptRemark: KeptInput<string>;
  readonly keptDescription: KeptInput<string>;
  readonly keptGreeting: KeptInput<string>;

  readonly #latestLoad = new LatestAnswer();
  readonly #checkFriendshipSoon = debounce(() => void this.#checkFriendship(), ACCEPT_WITHIN_MS);
  #stops: (() => void)[] = [];
  #mounted = false;
  /**
   * Covers the time since `showDialog` was last called, not the whole life of the dialog.
   */
  #hasChatOpened = false;

  constructor(uid: string) {
    super();
    this.uid = uid;
    this.channel = new Channel(uid, CHANNEL_TYPE_PERSON);
    this.keptRemark = new KeptInput(`remark:${uid}`);
    this.keptDescription = new KeptInput(`description:${uid}`);
    this.keptGreeting = new KeptInput(`greeting:${uid}`);
  }

  /**
   * False until the profile has loaded. An empty creator uid never matches, not even an equally
   * empty login uid.
   */
  get isOwner(): boolean {
    const creatorUid = this.state.profile?.creatorUid;
    return Boolean(creatorUid) && creatorUid === ZERuv.loginInfo.uid;
  }

  override didMount(): void {
    this.#mounted = true;
    // It may accept an application at any time.
    const followFriendship = () => {
      const follow = getCurrentImChannelInfo(this.channel)?.orgData.follow;
      // Without a `follow` value the shown friendship stays; otherwise 1 means friend and anything
      // else doesn't. Before the first load there is no profile to change, and it stays absent.
      if (follow !== undefined) this.#patch({ profile: this.#profileWith({ isFriend: follow === 1 }) });
    };
    this.#stops = [
      currentImRuntime().channelManager.watchChannelInfo(this.channel, followFriendship),
      subscribeBus('vz:conversation-shown', () => {
        this.#hasChatOpened = true;
      }),
    ];
    void this.#load();
  }

  override didUnMount(): void {
    this.#mounted = false;
    // `splice(0)` empties the list while handing it over, so no subscription is stopped twice.
    for (const stop of this.#stops.splice(0)) stop();
    this.#latestLoad.drop();
    this.#checkFriendshipSoon.cancel();
  }

  override renew(): void {
    void this.#load();
  }

  readonly setRemarkDraft = (remarkDraft?: string): void => this.#patch({ remarkDraft });

  readonly saveRemark = (): Promise<void> =>
    this.#run('savingRemark', 'base.botDetail.remarkUpdated', 'base.botDetail.remarkUpdateFailed', async () => {
      const { remarkDraft = '' } = this.state;
      // The kept input gets the draft as typed, but the service, the cache and the profile get it
      // trimmed: " Pal " is sent as "Pal", and a draft of mere spaces as an empty remark.
      const remark = remarkDraft.trim();
      // Captured before the request. Taken after the wait, it would describe the moment of the
      // answer instead of the moment of the save.
      const isCurrent = captureCurrentImConversationSyncContext();
      await this.keptRemark.save(remarkDraft, () => UserService.updateRemark(this.uid, remark));
      cacheRemark(this.uid, remark, isCurrent);
      // Neither awaited nor allowed to fail the save: the remark is already stored by now, so a
      // failed refresh is only logged.
      fetchCurrentImChannelInfo(this.channel).catch((error: unknown) => {
        console.error('[BotDetailModal] refresh channel after remark failed:', error);
      });
      return { profile: this.#profileWith({ remark }), remarkDraft: undefined };
    });

  readonly setDescriptionDraft = (text?: string): void => {
    // Undefined and the empty string pass through uncut, the one closing the editor and the other
    // keeping it open.
    this.#patch({ descriptionDraft: text && cutText(text, MAX_DESCRIPTION_LENGTH) });
  };

  readonly addDictation = (text: string, target: DictationTarget, range?: TextRange): void => {
    const draft = this.state.descriptionDraft;
    // A transcription may arrive after the editor was closed. Setting a draft then would open it
    // again.
    if (draft === undefined) return;
    this.setDescriptionDraft(withTranscription(draft, text, target, range, MAX_DESCRIPTION_LENGTH));
  };

  readonly saveDescription = (): Promise<void> =>
    this.#run(
      'savingDescription',
      'base.botDetail.descriptionUpdated',
      'base.botDetail.descriptionUpdateFailed',
      async () => {
        // Read once, because dictation can still change the draft while the request runs. The
        // service and the profile must get the same text.
        const description = this.state.descriptionDraft ?? '';
        await this.keptDescription.save(description, () => BotManageService.updateDescription(this.uid, description));
        return { profile: this.#profileWith({ description }), descriptionDraft: undefined };
      },
    );

  get greeting(): string {
    const name = stripBotDetailDisplayName(this.state.profile?.name ?? '');
    return t('base.botDetail.apply.defaultMessage', { values: { name } });
  }

  readonly startApply = (): void => this.setApplyDraft(this.keptGreeting.take() ?? this.greeting);

  readonly setApplyDraft = (applyDraft?: string): void => this.#patch({ applyDraft });

  readonly submitApply = async (): Promise<void> => {
    const remark = this.state.applyDraft;
    // The Enter key leads here too, past the Send button that is disabled for an empty message.
    if (!remark) return;
    await this.#run('applying', 'base.botDetail.apply.sent', 'base.botDetail.apply.failed', async () => {
      await this.keptGreeting.save(remark, () => UserService.applyFriend({ uid: this.uid, remark }));
      // Unmounting cancels the pending check, but an application may finish after that, and
      // nothing would then cancel a newly started one.
      if (this.#mounted) this.#checkFriendshipSoon();
      return { applyDraft: undefined };
    });
  };

  /**
   * Called without a file, it closes the crop dialog. A file that is too large leaves the state
   * alone, so the dialog doesn't open for it.
   */
  readonly pickAvatar = (avatarFile?: File): void => {
    const complain = beginDeed(AVATAR_FAILED);
    if (isAvatarFileTooLarge(avatarFile)) complain(t('base.channelAvatar.fileTooLarge'));
    else this.#patch({ avatarFile });
  };

  /** The picked file has turned out not to be a picture. */
  readonly refuseAvatar = (): void => {
    this.#patch({ avatarFile: undefined });
    beginDeed(AVATAR_FAILED)(t('base.botDetail.imageProcessFailedRetry'));
  };

  /** A picked file as it is, or the crop of one. */
  readonly saveAvatar = async (picture: File | HTMLCanvasElement): Promise<void> => {
    // `#run` checks the same flag, but only after the crop has been encoded, so a second press
    // during the encoding has to be stopped here.
    if (this.state.uploadingAvatar) return;
    const complain = beginDeed(AVATAR_FAILED);
    const file = picture instanceof File ? picture : await this.#encodeCrop(picture);
    if (!file) return complain(t('base.botDetail.imageProcessFailedRetry'));
    await this.#run('uploadingAvatar', 'base.botDetail.avatarUpdated', AVATAR_FAILED, async () => {
      await UserService.uploadUserAvatar(this.uid, file);
      // A failed upload throws before this line, so the tag changes only after a successful one.
      ZERuv.shared.changeChannelAvatarTag(this.channel);
      void this.#fetchChannelInfo();
      return { avatarFile: undefined };
    });
  };

  /** A chat was opened since the bot's settings were, and the profile would come back over it. */
  get goesWithSettings(): boolean {
    // An open editor keeps the profile from going, since its text would go too. `??` passes over
    // undefined alone, so even an emptied draft of "" counts as open.
    const { remarkDraft, descriptionDraft, applyDraft } = this.state;
    return this.#hasChatOpened && (remarkDraft ?? descriptionDraft ?? applyDraft) === undefined;
  }

  showDialog(dialog: BotDetailState['dialog'], onShown?: () => void): void {
    if (dialog === 'manage') Zoz.shared.track('bot_manage_opened', { ai_id: this.uid });
    // Forgets earlier chats at every switch, so that opening the settings starts the count afresh.
    this.#hasChatOpened = false;
    this.#patch({ dialog }, onShown);
  }

  /** Shows what can be had: the profile, else what the channel information knows, else the bare uid. */
  async #load(): Promise<void> {
    const isCurrent = this.#latestLoad.begin();
    const user = await UserService.getUserProfile(this.uid).catch(() => undefined);
    // What shows already says more than the rest could.
    if (!isCurrent() || (!user && this.state.profile)) return;
    // Also beside a profile: the online line reads it.
    const fetchingInfo = this.#fetchChannelInfo();
    // Waited for only when there is no user record. With one, the profile shows without waiting
    // for the channel information.
    const info = user ? undefined : await fetchingInfo;
    // Asked again, since a newer load may have begun or the dialog been closed during the second
    // wait.
    if (!isCurrent()) return;
    // The channel's title stands last and so wins over a `name` in `orgData`. If neither source
    // answered, the uid serves as name and username.
    this.#patch({ profile: toBotProfile(this.uid, user ?? { ...info?.orgData, name: info?.title }) });
    // `isOwner` reads the profile that was patched in just before, so these two lines can't change
    // places.
    if (!this.isOwner) return;

    await this.#latestLoad.run(
      () => AgentCardService.getReportStatus(this.uid),
      (reported) => this.#patch({ reported }),
      (error) => console.error('[BotDetailModal] loadReportStatus failed:', error),
    );
  }

  /** Takes nothing else from the answer, since the user may be editing the rest. */
  async #checkFriendship(): Promise<void> {
    const user = await UserService.getUserProfile(this.uid).catch(
      async () => (await this.#fetchChannelInfo())?.orgData,
    );
    // When both sources fail there is no record, and the friendship stays as shown.
    if (user) this.#patch({ profile: this.#profileWith({ isFriend: user.follow === 1 }) });
  }

  /** Counts as a part of the upload, so that the dialog can't be cancelled meanwhile. */
  async #encodeCrop(canvas: HTMLCanvasElement): Promise<File | undefined> {
    this.#patch({ uploadingAvatar: true });
    const file = await canvasToPngFile(canvas, CROPPED_AVATAR_NAME).catch(() => undefined);
    // Must be cleared before the upload starts, because `#run` returns without doing anything when
    // it finds the flag set.
    this.#patch({ uploadingAvatar: false });
    return file;
  }

  #fetchChannelInfo() {
    return fetchCurrentImChannelInfo(this.channel).catch(() => undefined);
  }

  /** A change that the user has asked for. Its outcome is told also when the dialog was closed meanwhile. */
  async #run(busy: BusyFlag, done: TextKey, failed: TextKey, change: () => Promise<BotDetailState>): Promise<void> {
    // Each kind of change has its own flag: a second press on the same button is ignored, while a
    // remark and an avatar can be on their way together.
    if (this.state[busy]) return;
    this.#patch({ [busy]: true });
    const complain = beginDeed(failed);
    try {
      // The result and the cleared flag go into one patch, so an editor closes without first
      // showing itself idle.
      this.#patch({ ...(await change()), [busy]: false });
      toast.success(t(done));
    } catch {
      // The draft isn't touched, so the editor stays open with its text for another try.
      this.#patch({ [busy]: false });
      complain();
    }
  }

  /**
   * Undefined while no profile is there, so that a single changed field can't pass for a whole
   * profile.
   */
  #profileWith(change: Partial<BotProfile>): BotProfile | undefined {
    return this.state.profile && { ...this.state.profile, ...change };
  }

  /**
   * The merge is shallow: a key given as undefined clears its field, which is how drafts are
   * closed, while a key left out keeps its value.
   */
  #patch(change: BotDetailState, afterRender?: () => void): void {
    this.state = { ...this.state, ...change };
    this.notifyListener(afterRender);
  }
}
