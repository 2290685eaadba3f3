/*
 * Holds the state behind one user's profile: loading it, deriving names, greeting and footer from
 * it, and editing the remark. Mounting subscribes to the shared channel and member caches and
 * starts the first load. When a profile arrives, its origin fields go into the cached record, and
 * that record is then laid over the profile to give channelInfo, from which most getters read.
 * Loading and editing change state through #set, which tells the listeners. Unmounting ends the
 * subscriptions and drops the load.
 */
import { ZERuv } from '@/framework/app/ZERuv';
import { succeeds } from '@/framework/controls/deed';
import { toast } from '@/framework/controls/toast';
import {
  addCurrentImChannelInfoListener,
  addCurrentImSubscriberChangeListener,
  fetchCurrentImChannelInfo,
  getCurrentImChannelInfo,
  setCurrentImChannelInfoCache,
} from '@/framework/im/currentImChannels';
import { KeptInput } from '@/framework/leaving/kept/KeptInput';
import { displayName } from '@/framework/people/displayName';
import type { UserInfoTarget } from '@/framework/registry/endpointCommon';
import type { Row, SectionRecord } from '@/framework/registry/sectionManager';
import { LatestAnswer } from '@/framework/requests/latestAnswer';
import { extractErrorMsg } from '@/framework/rest/normalizeApiError';
import { t } from '@/framework/text/i18n';
import { ProviderListener } from '@/framework/viewModel/providerListener';
import type { RouteContext } from '@/framework/viewQueue/routeContext';
import { userToChannelInfo } from '@/im/convert/channelInfos';
import { UserRelation } from '@/im/model/roles';
import { captureCurrentImConversationSyncContext } from '@/im/model/syncContext';
import { CHANNEL_TYPE_PERSON, owningGroupOf } from '@/imClient/channelIds';
import { textOf } from '@/imClient/contents';
import { Channel, type ChannelInfo, type OrgData, type Subscriber } from '@/imClient/records';
import { cacheRemark, withRemark } from './cachedRemark';
import { footerOf } from './footerRule';
import type { ProfileRouteData } from './profileRouteData';
import { trackContactMessage } from './trackContactMessage';
import { isExternalToViewer, memberRecordOf } from './userInfoRouter';
import { UserService } from './userService';

/** One user's profile. Another user gets another view model. */
export class UserInfoVM extends ProviderListener {
  readonly channel: Channel;
  /** The profile with the cached channel information over it. Missing until the profile has arrived. */
  channelInfo: ChannelInfo | undefined;
  /** The profile alone: phone and e-mail show only when the service has just shared them. */
  profileContactData: OrgData = {};
  /** Why there is no profile; the text may be empty. */
  failure: string | undefined;

  /**
   * saveRemark reads this after its wait, when the panel may already be gone.
   */
  mounted = false;

  editingRemark = false;
  remarkDraft = '';
  savingRemark = false;
  /**
   * The key contains the uid, so that a text kept for one user is not offered for another.
   */
  readonly keptRemark: KeptInput<string>;

  readonly #target: UserInfoTarget;
  readonly #users: typeof UserService;
  readonly #latest = new LatestAnswer();
  #stops: (() => void)[] = [];

  constructor(target: UserInfoTarget, users = UserService) {
    super();
    this.#target = target;
    this.#users = users;
    this.channel = new Channel(target.uid, CHANNEL_TYPE_PERSON);
    this.keptRemark = new KeptInput(`remark:${target.uid}`);
  }

  override didMount(): void {
    this.mounted = true;
    ZERuv.shared.changeChannelAvatarTag(this.channel);
    // A member change needs no new state here, because the member record is looked up afresh at
    // each reading; telling the listeners is enough.
    this.#stops = [
      addCurrentImChannelInfoListener(this.#onChannelInfo),
      addCurrentImSubscriberChangeListener(() => this.notifyListener()),
    ];
    void this.reloadChannelInfo();
  }

  override didUnMount(): void {
    this.mounted = false;
    // splice empties the list while handing it over, so a second unmount finds nothing left to
    // stop.
    for (const stop of this.#stops.splice(0)) stop();
    this.#latest.drop();
  }

  get isSelf(): boolean {
    return this.#target.uid === ZERuv.loginInfo.uid;
  }

  get isBot(): boolean {
    return this.channelInfo?.orgData.robot === 1;
  }

  get remark(): string {
    return textOf(this.channelInfo?.orgData.remark);
  }

  get groupNickname(): string {
    return textOf(this.#member?.remark);
  }

  get displayName(): string {
    const { orgData, title = '' } = this.channelInfo ?? {};
    // Empty texts fall through: with the remark "" and the group nickname "Cook" the result is
    // "Cook".
    return this.remark || this.groupNickname || displayName({ ...orgData, name: title });
  }

  get footer() {
    return footerOf({
      isSelf: this.isSelf,
      isExternal: isExternalToViewer(this.#target, this.channelInfo),
      inSpace: ZERuv.shared.currentSpaceId !== '',
      isBot: this.isBot,
      isFriend: this.channelInfo?.orgData.follow === UserRelation.friend,
      hasVercode: this.#vercode !== '',
    });
  }

  /** What a friend request says unless the user changes it. */
  get greeting(): string {
    if (this.isBot) {
      // Its owner reads this, and knows nothing of the viewer's remark.
      const { orgData, title } = this.channelInfo ?? {};
      return t('base.userInfo.botApplyMessage', {
        values: { name: displayName({ ...orgData, remark: '', name: title }) },
      });
    }
    const name = ZERuv.loginInfo.selfDisplayName();
    const { fromChannel } = this.#target;
    const isFromGroup = fromChannel && fromChannel.channelType !== CHANNEL_TYPE_PERSON;
    const group = isFromGroup ? getCurrentImChannelInfo(fromChannel)?.title : undefined;
    // Without a group title in the cache, or when opened from a person's chat, the greeting names
    // the user alone.
    return group
      ? t('base.userInfo.groupSelfIntro', { values: { name, group } })
      : t('base.userInfo.selfIntro', { values: { name } });
  }

  get #member(): Subscriber | undefined {
    return memberRecordOf(this.#target);
  }

  get #vercode(): string {
    // A code that came with the target wins over the profile's. The footer and the friend request
    // both read it here, so the offer to add a friend depends on the same code that is sent.
    return this.#target.vercode || textOf(this.profileContactData.vercode);
  }

  /** What the features contribute, without the row that sets a remark: the panel edits that in place. */
  sections(route: RouteContext<ProfileRouteData>): SectionRecord[] {
    const { uid, fromChannel } = this.#target;
    const { isSelf, channelInfo } = this;
    // This has to come before userInfos, which hands the same route to the contributing modules.
    route.setRouteData({ uid, isSelf, channelInfo, fromChannel, fromSubscriberOfUser: this.#member });
    const sections = ZERuv.shared.userInfos(route);
    for (const section of sections) section.rows = section.rows?.filter((row) => !isRemarkRow(row));
    // Runs after the filter above, so a section whose only row was the remark goes too, unless it
    // has a title or subtitle.
    return sections.filter(({ rows, title, subtitle }) => rows?.length || title || subtitle);
  }

  override renew(): void {
    void this.reloadChannelInfo();
  }

  readonly reloadChannelInfo = async (): Promise<void> => {
    const { uid, fromChannel } = this.#target;
    // For a thread this is the number of its group: "crew____t1" gives "crew". Without fromChannel
    // it stays undefined, and the service sends an empty number.
    const groupNo = fromChannel && owningGroupOf(fromChannel)?.channelID;
    // Only the failure is cleared; the previous channelInfo stays visible during a reload.
    this.#set({ failure: undefined });
    await this.#latest.run(
      async () => userToChannelInfo(await this.#users.getUserProfile(uid, groupNo)),
      (profile) => {
        const cached = withOriginOf(profile, getCurrentImChannelInfo(this.channel));
        // An existing record is refreshed, but a profile alone never creates one.
        if (cached) setCurrentImChannelInfoCache(cached);
        const channelInfo = mergeChannelInfo(profile, cached);
        // Takes the bare profile instead of the merged record, or a phone number from the cache
        // would show although the service no longer shares it.
        this.#set({ channelInfo, profileContactData: profile.orgData });
      },
      (error) => {
        console.warn('[UserInfo] profile load failed:', error);
        this.#set({ failure: extractErrorMsg(error) });
      },
    );
  };

  /**
   * A kept empty text is also a draft, hence ?? and not ||, which would bring the old remark back.
   */
  readonly startEditRemark = (): void =>
    this.#set({ editingRemark: true, remarkDraft: this.keptRemark.take() ?? this.remark });

  readonly cancelEditRemark = (): void => this.#set({ editingRemark: false, remarkDraft: '' });

  readonly setRemarkDraft = (remarkDraft: string): void => this.#set({ remarkDraft });

  /** After a failure the editor keeps its text. */
  readonly saveRemark = async (): Promise<void> => {
    const remark = this.remarkDraft.trim();
    // Captured before the request, so that cacheRemark can tell afterwards whether the session has
    // changed in the meantime.
    const isCurrent = captureCurrentImConversationSyncContext();
    this.#set({ savingRemark: true });
    // The draft is kept as typed, while the service gets it trimmed: " New " is sent as "New".
    const saving = this.keptRemark.save(this.remarkDraft, () => this.#users.updateRemark(this.#target.uid, remark));
    if (!(await succeeds(saving, 'base.userInfo.remarkUpdateFailed'))) return this.#set({ savingRemark: false });

    cacheRemark(this.#target.uid, remark, isCurrent);
    // Not awaited, and a failure is only logged, because the remark is saved and any cached record
    // has been patched by now.
    fetchCurrentImChannelInfo(this.channel).catch((error) =>
      console.warn('[UserInfo] refresh channel after remark failed:', error),
    );
    // The cache above is updated even when the panel has closed; what follows concerns the open
    // panel only.
    if (!this.mounted) return;
    // The view model's own copy is changed as well, since cacheRemark does nothing for a user
    // without a cached record.
    const channelInfo = this.channelInfo && withRemark(this.channelInfo, remark);
    this.#set({ channelInfo, savingRemark: false, editingRemark: false, remarkDraft: '' });
    void this.reloadChannelInfo();
    toast.success(t('base.userInfo.remarkUpdated'));
  };

  applyFriend(remark: string): Promise<void> {
    const { uid } = this.#target;
    return this.#users.applyFriend({ uid, remark, vercode: this.#vercode });
  }

  openChat(): void {
    if (this.#target.trackContactMessageEntry) trackContactMessage(this.#target.uid, this.isBot);
    ZERuv.endpoints.showConversation(this.channel);
  }

  readonly #onChannelInfo = (info: ChannelInfo): void => {
    // Before the first profile there is nothing to merge into; the load reads the cache itself
    // when its answer arrives.
    if (this.channelInfo && this.channel.isEqual(info.channel)) {
      this.#set({ channelInfo: mergeChannelInfo(this.channelInfo, info) });
    }
  };

  #set(change: Partial<UserInfoVM>): void {
    // Keys given as undefined are assigned too, which is how a failure is cleared.
    Object.assign(this, change);
    this.notifyListener();
  }
}

/** A field that the newer record leaves open keeps its value. */
function mergeChannelInfo(old: ChannelInfo, newer: ChannelInfo | undefined): ChannelInfo {
  if (!newer) return old;
  // Only undefined counts as open. A newer remark of "" replaces "Old", whereas a newer phone of
  // undefined leaves "1" in place.
  const known = Object.entries(newer.orgData).filter(([, value]) => value !== undefined);
  return { ...old, ...newer, orgData: { ...old.orgData, ...Object.fromEntries(known) } };
}

/** Somebody may have come into the space since the cache asked for them, or the user has gone to another one. */
function withOriginOf({ orgData: profile }: ChannelInfo, cached: ChannelInfo | undefined): ChannelInfo | undefined {
  const { is_external, home_space_id, home_space_name } = profile;
  if (!cached || (is_external === undefined && home_space_id === undefined)) return cached;
  // The three fields are replaced together, even by undefined. With "far" cached and a profile of
  // is_external 0 alone, home_space_id becomes undefined; keeping "far" would still mark the
  // person as external.
  return { ...cached, orgData: { ...cached.orgData, is_external, home_space_id, home_space_name } };
}

/**
 * The translated title also identifies the row, for a contribution that has no such key.
 */
function isRemarkRow({ properties }: Row): boolean {
  const { key, title }: { key?: unknown; title?: unknown } = properties ?? {};
  return key === 'userinfo.remark' || title === t('base.module.userInfo.remark');
}
