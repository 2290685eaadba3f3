/*
 * Reads and changes the signed-in user's profile, whose fields lie in the login session that the
 * whole app shares. Mounting subscribes to channel information, the remote config and the return
 * to the foreground, and then loads the profile. A loaded profile and an announced channel
 * information both pass through the same verification step before the listeners are told. Loading
 * and updating remember the uid they began with and drop an answer that arrives under another
 * user.
 */
import { getProfileContactInfo, type ProfileContactInfo } from '@/contacts/profile/contactInfo';
import { UserService } from '@/contacts/profile/userService';
import { subscribeBus } from '@/framework/app/bus';
import { ZERuv } from '@/framework/app/ZERuv';
import { beginDeed } from '@/framework/controls/deed';
import { toast } from '@/framework/controls/toast';
import { dateOfTimestamp } from '@/framework/format/time';
import { addCurrentImChannelInfoListener } from '@/framework/im/currentImChannels';
import { isRealnameVerified } from '@/framework/people/displayName';
import { safeLocalStorage } from '@/framework/session/safeStorage';
import { t } from '@/framework/text/i18n';
import { ProviderListener } from '@/framework/viewModel/providerListener';
import { userToChannelInfo } from '@/im/convert/channelInfos';
import { CHANNEL_TYPE_PERSON } from '@/imClient/channelIds';
import { Channel, type ChannelInfo, type OrgData } from '@/imClient/records';
import { takeVerifiedMark } from './verifiedMark';

const LAB_MODE_TAP_TARGET = 5;
/**
 * Limits the gap between two taps, not the time for all five; a gap of exactly 2000 ms starts
 * over.
 */
const LAB_MODE_TAP_WINDOW_MS = 2000;
const LAB_MODE_STORAGE_KEY = 'lab_mode_enabled';

/**
 * These numbers are kept in the session after a change, and sent to the service as strings.
 */
export const Sex = { female: 0, male: 1 } as const;
export type Sex = (typeof Sex)[keyof typeof Sex];

/** Some accounts store 2 for female. */
const toSex = (stored: unknown): Sex => (stored === 0 || stored === 2 ? Sex.female : Sex.male);

/**
 * Taken once when the module loads, so the session has to remain this one object; a change of user
 * shows as another uid in it.
 */
const { loginInfo } = ZERuv;

/** The signed-in user's own profile. The login session holds it; this keeps it in step with the service. */
export class MeInfoVM extends ProviderListener {
  readonly #onRealnameStatusChange: ((verified: boolean) => void) | undefined;
  /** From the profile alone: the channel information that follows every change has no contact details. */
  #contactInfo: ProfileContactInfo = {};
  #labModeTapCount = 0;
  #labModeLastTapTime = 0;
  #subscriptions: (() => void)[] = [];

  constructor(onRealnameStatusChange?: (verified: boolean) => void) {
    super();
    this.#onRealnameStatusChange = onRealnameStatusChange;
  }

  override didMount(): void {
    // Subscribing comes before the load, so a change announced while the profile is on its way
    // isn't missed.
    this.#subscriptions = [
      addCurrentImChannelInfoListener((info) => this.#takeChannelInfo(info)),
      ZERuv.remoteConfig.addConfigChangeListener(() => this.notifyListener()),
      // The verification is done in another window, from which the user comes back.
      subscribeBus('vz:app-foreground', () => {
        if (!this.isRealnameVerified) void this.reloadSelfProfile();
      }),
    ];
    takeVerifiedMark();
    void this.reloadSelfProfile();
  }

  override didUnMount(): void {
    // splice empties the list as it hands out the entries, so a second call has nothing left to
    // remove.
    for (const remove of this.#subscriptions.splice(0)) remove();
  }

  get uid(): string {
    return loginInfo.uid;
  }

  get currentUserChannel(): Channel {
    return new Channel(this.uid, CHANNEL_TYPE_PERSON);
  }

  get name(): string {
    return loginInfo.name;
  }

  get selfDisplayName(): string {
    return loginInfo.selfDisplayName();
  }

  get shortNo(): string {
    return loginInfo.shortNo;
  }

  /**
   * Whatever isn't 0 or 2, a missing value included, reads as male.
   */
  get sex(): Sex {
    return toSex(loginInfo.sex);
  }

  get sexLabel(): string {
    return t(this.sex === Sex.male ? 'base.me.male' : 'base.me.female');
  }

  /**
   * The setting is checked at each access, so switching it shows or hides the loaded details
   * without another request.
   */
  get contactInfo(): ProfileContactInfo {
    return ZERuv.remoteConfig.profileContactInfoOn ? this.#contactInfo : {};
  }

  get isRealnameVerified(): boolean {
    return loginInfo.realnameVerified === true;
  }

  get isLabModeEnabled(): boolean {
    return safeLocalStorage.getItem(LAB_MODE_STORAGE_KEY) === '1';
  }

  formatVerifiedAtLabel(): string {
    const date = dateOfTimestamp(loginInfo.realnameVerifiedAt ?? 0);
    // Written as a negation to catch an invalid date too: its time is NaN, and NaN > 0 is false
    // just as 0 > 0 is.
    if (!(date.getTime() > 0)) return t('base.me.realname.verified');
    // getMonth counts from 0, so March gives 2, then 3, then '03'. Year and month are those of the
    // local time zone.
    const values = { year: String(date.getFullYear()), month: String(date.getMonth() + 1).padStart(2, '0') };
    return t('base.me.realname.verifiedWithDate', { values });
  }

  /** Answers whether the service has taken it. */
  async updateName(name: string): Promise<boolean> {
    const updated = await this.#updateMyInfo({ name }, { name });
    // The navigation rail shows the name too.
    if (updated) ZERuv.shared.notifyListener();
    return updated;
  }

  updateSex(sex: Sex): Promise<boolean> {
    return this.#updateMyInfo({ sex: String(sex) }, { sex });
  }

  /**
   * A failure passes on to the caller, which chooses the message.
   */
  uploadAvatar(file: File): Promise<void> {
    return UserService.uploadUserAvatar(this.uid, file);
  }

  /**
   * Separate from the upload, so that the caller can first check that the same user is still
   * signed in.
   */
  markAvatarChanged(): void {
    ZERuv.shared.myUserAvatarChange();
  }

  /** Five quick taps switch lab mode on, for good. */
  handleShortNoTap(now = Date.now()): void {
    if (this.isLabModeEnabled) return;
    // The last tap time starts at 0, so the first real tap lies outside the window and begins the
    // count at 1.
    const goesOn = now - this.#labModeLastTapTime < LAB_MODE_TAP_WINDOW_MS;
    this.#labModeTapCount = goesOn ? this.#labModeTapCount + 1 : 1;
    this.#labModeLastTapTime = now;
    if (this.#labModeTapCount < LAB_MODE_TAP_TARGET) return;

    // Cleared before storing: when the storage refuses, there is no message and the next try takes
    // five new taps.
    this.#labModeTapCount = 0;
    if (!safeLocalStorage.setItem(LAB_MODE_STORAGE_KEY, '1')) return;
    toast.success(t('base.me.labEnabled'));
    this.notifyListener();
  }

  override renew(): void {
    void this.reloadSelfProfile();
  }

  async reloadSelfProfile(): Promise<void> {
    const { uid } = this;
    if (!uid) return;
    try {
      const { orgData } = userToChannelInfo(await UserService.getUserProfile(uid));
      // Without this check, one user's details would be written into the session of the next.
      if (uid !== this.uid) return;
      this.#contactInfo = getProfileContactInfo(orgData);
      this.#syncRealnameFromOrgData(orgData);
      this.notifyListener();
    } catch (error) {
      console.warn('[MeInfoVM] reloadSelfProfile failed', error);
    }
  }

  /**
   * The first argument goes to the service, the second into the session, and only after the
   * service has accepted. False means either a failure, which the user has been told about, or a
   * change of user, which passes silently.
   */
  async #updateMyInfo(sent: { name: string } | { sex: string }, kept: { name: string } | { sex: Sex }) {
    const { uid } = this;
    const complain = beginDeed('base.me.updateFailed');
    try {
      await UserService.updateCurrentUser(sent);
    } catch (failure) {
      complain(failure);
      return false;
    }
    if (uid !== this.uid) return false;
    Object.assign(loginInfo, kept).save();
    this.notifyListener();
    return true;
  }

  /**
   * The title always replaces the name, but number and gender only when they have the expected
   * type, so information without them leaves the session's values alone.
   */
  #takeChannelInfo({ channel, title, orgData }: ChannelInfo): void {
    if (channel.channelType !== CHANNEL_TYPE_PERSON || channel.channelID !== this.uid) return;
    loginInfo.name = title;
    if (typeof orgData.short_no === 'string') loginInfo.shortNo = orgData.short_no;
    if (typeof orgData.sex === 'number') loginInfo.sex = orgData.sex;
    this.#syncRealnameFromOrgData(orgData);
    this.markAvatarChanged();
    this.notifyListener();
  }

  /**
   * The real name is removed when the verification is missing, while an earlier verification time
   * stays if no new one comes. The callback runs at each call, also when nothing has changed, so
   * its receiver must cope with repeats.
   */
  #syncRealnameFromOrgData({ realname_verified, real_name, realname_verified_at: verifiedAt }: OrgData): void {
    const verified = isRealnameVerified({ realname_verified });
    loginInfo.realnameVerified = verified;
    loginInfo.realName = (verified && real_name) || undefined;
    if (typeof verifiedAt === 'number' && verifiedAt > 0) loginInfo.realnameVerifiedAt = verifiedAt;
    loginInfo.save();
    this.#onRealnameStatusChange?.(verified);
  }
}
