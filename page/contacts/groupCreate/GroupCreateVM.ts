/*
 * Holds the state of the dialog that starts a group or adds people to a chat, and carries out its
 * submission. Mounting loads the candidates; the picks are kept apart from the filtered list, so a
 * new keyword doesn't lose them. Submitting checks the input and then creates a group, widens a
 * direct chat into a new group, or adds to the existing one. Until that ends, isSubmitting blocks
 * a second submission, changes to the picks and cancelling.
 */
import { ZERuv } from '@/framework/app/ZERuv';
import { beginDeed } from '@/framework/controls/deed';
import type { OrganizationalLayerOptions } from '@/framework/registry/endpointCommon';
import { LatestAnswer } from '@/framework/requests/latestAnswer';
import { t } from '@/framework/text/i18n';
import { ProviderListener } from '@/framework/viewModel/providerListener';
import type { ChannelDataSource } from '@/im/sources/channelDataSource';
import { subscribeSpaceEntered } from '@/im/spaces/subscribeSpaceEntered';
import { CHANNEL_TYPE_GROUP, CHANNEL_TYPE_PERSON, stripSpacePrefix } from '@/imClient/channelIds';
import { Channel } from '@/imClient/records';
import type { GroupAvatarDraft } from '../groupAvatar/avatarDraft';
import { sendCreation } from '../operations/creation';
import { addChannelSubscribers } from '../operations/memberChanges';
import { filterGroupCreateCandidates, type GroupCreateCandidate, loadGroupCreateCandidates } from './candidates';

export interface GroupCreateOptions extends OrganizationalLayerOptions {
  /** Whoever is in it isn't offered. */
  channel?: Channel;
  /** "addMember" adds to a group, and makes a new one of a direct chat. */
  action: 'createGroup' | 'addMember';
  /**
   * Called after a successful submission, on cancelling, and when another space is entered.
   */
  onClose(): void;
}

/**
 * What `fields` hands out and `takeUp` puts back. The picks travel as a list in the order of
 * picking.
 */
interface GroupFields {
  groupName: string;
  avatar: GroupAvatarDraft;
  selected: GroupCreateCandidate[];
}

/**
 * The starting value, and what `fields` gives in place of a picked picture.
 */
const NO_AVATAR: GroupAvatarDraft = { type: 'generated', avatarText: '' };

/** One opening of the dialog that starts a group or adds people to a chat. */
export class GroupCreateVM extends ProviderListener {
  status: 'loading' | 'ready' | 'failed' = 'loading';
  keyword = '';
  /** Those that the keyword finds. */
  candidates: GroupCreateCandidate[] = [];
  /** By uid, in the order of picking. */
  readonly selected = new Map<string, GroupCreateCandidate>();
  groupName = '';
  avatar: GroupAvatarDraft = NO_AVATAR;
  isSubmitting = false;

  readonly #options: GroupCreateOptions;
  readonly #load = new LatestAnswer();
  /**
   * Unfiltered, so that a shortened keyword can bring people back.
   */
  #all: GroupCreateCandidate[] = [];
  /**
   * Also tells whether the dialog is mounted: it is set in didMount, cleared in didUnMount and
   * read by #open.
   */
  #stopListening: (() => void) | undefined;

  constructor(options: GroupCreateOptions) {
    super();
    this.#options = options;
  }

  override didMount(): void {
    // Those who are picked belong to the space that was open.
    this.#stopListening = subscribeSpaceEntered(() => this.#options.onClose());
    this.load();
  }

  override didUnMount(): void {
    this.#stopListening?.();
    this.#stopListening = undefined;
    this.#load.drop();
  }

  override renew(): void {
    // Only a failed load is repeated; one that is running or has succeeded is left alone.
    if (this.status === 'failed') this.load();
  }

  readonly load = (): void => {
    this.#patch({ status: 'loading' });
    void this.#load.run(
      () => loadGroupCreateCandidates(this.#options.channel),
      (all) => {
        this.#all = all;
        // A choice that has come back may hold somebody who has left since, or has been added.
        const offered = new Set(all.map(({ uid }) => uid));
        // Deleting from a Map while walking its keys is well defined, so no copy is needed.
        for (const uid of this.selected.keys()) if (!offered.has(uid)) this.selected.delete(uid);
        // Reads the keyword at the time of the answer, since it may have been typed during the
        // load.
        this.#patch({ status: 'ready', candidates: filterGroupCreateCandidates(all, this.keyword) });
      },
      () => this.#patch({ status: 'failed' }),
    );
  };

  readonly setKeyword = (keyword: string): void =>
    this.#patch({ keyword, candidates: filterGroupCreateCandidates(this.#all, keyword) });

  readonly setGroupName = (groupName: string): void => this.#patch({ groupName });

  readonly setAvatar = (avatar: GroupAvatarDraft): void => this.#patch({ avatar });

  /** A chosen picture is a file, which can't be kept. */
  get fields(): GroupFields {
    const { groupName, avatar, selected } = this;
    return { groupName, avatar: avatar.type === 'uploaded' ? NO_AVATAR : avatar, selected: [...selected.values()] };
  }

  readonly takeUp = ({ selected, ...fields }: GroupFields): void => {
    // Adds to the picks already there. They are checked against those on offer when a load
    // answers, not here.
    for (const candidate of selected) this.selected.set(candidate.uid, candidate);
    this.#patch(fields);
  };

  readonly toggleMember = (candidate: GroupCreateCandidate): void => {
    if (this.isSubmitting) return;
    // delete() tells whether the person was picked, so one call both removes and decides. Somebody
    // removed and picked again moves to the end.
    if (!this.selected.delete(candidate.uid)) this.selected.set(candidate.uid, candidate);
    this.notifyListener();
  };

  readonly cancel = (): void => {
    if (!this.isSubmitting) this.#options.onClose();
  };

  async submit(): Promise<void> {
    const { action, channel, onClose } = this.#options;
    const uids = [...this.selected.keys()];
    if (this.isSubmitting) return;
    const complain = beginDeed(channel ? 'base.groupManagement.operationFailed' : 'base.spaceCreate.failed');
    if (action === 'createGroup' && !this.groupName.trim())
      return complain(t('contacts.groupCreate.nameRequired'), { tone: 'warning' });
    if (uids.length === 0) return complain(t('contacts.groupNew.selectContactsWarning'), { tone: 'warning' });

    this.#patch({ isSubmitting: true });
    try {
      // "createGroup" makes a new group even when a channel is given, whose members are then
      // merely left out of the candidates. "addMember" without a channel ends here too.
      if (action === 'createGroup' || !channel) await this.#create(uids);
      else if (channel.channelType === CHANNEL_TYPE_PERSON) await this.#widen(channel, uids);
      else await addChannelSubscribers(channel, uids);
      // After a success isSubmitting stays true, so no second submission can start while the
      // dialog goes away. Only a failure resets it, with the form still filled in.
      onClose();
    } catch (failure) {
      complain(failure);
      this.#patch({ isSubmitting: false });
    }
  }

  async #create(uids: string[]): Promise<void> {
    const { defaultCategoryId, keepSidebarTab, onSuccess } = this.#options;
    const { avatar } = this;
    // For an uploaded picture the condition is false, and spreading false adds nothing, so neither
    // text nor colour is sent.
    const reply = await createGroup(uids, {
      categoryId: defaultCategoryId,
      name: this.groupName.trim(),
      ...(avatar.type === 'generated' && { avatarText: avatar.avatarText, avatarColor: avatar.colorIndex }),
    });
    const group = groupOf(reply);
    // The upload needs the group's number and so has to follow the creation. Without a group in
    // the reply no upload is tried and no warning is given.
    const lacksPicture = group && avatar.type === 'uploaded' && !(await uploadPicture(group, avatar.file));
    this.#open(group, keepSidebarTab);
    // A warning instead of an exception: a throw would reach the catch in submit(), which unlocks
    // the form, and confirming again would create a second group.
    if (lacksPicture) beginDeed('contacts.groupCreate.avatarUploadFailed')(undefined, { tone: 'warning' });
    onSuccess?.();
  }

  async #widen(directChat: Channel, uids: string[]): Promise<void> {
    // The service gets a full member list for a new group. The set drops repeats: ann, chatting
    // with bo and picking bo and cy, sends ann, bo and cy.
    const members = new Set([ZERuv.loginInfo.uid, stripSpacePrefix(directChat.channelID), ...uids]);
    this.#open(groupOf(await createGroup([...members])));
  }

  #open(group: Channel | undefined, keepSidebarTab?: boolean): void {
    // The requests can outlast the dialog, and whoever has left it by then isn't pulled into the
    // new conversation.
    const isStillShown = this.#stopListening !== undefined;
    if (group && isStillShown)
      ZERuv.endpoints.showConversation(group, keepSidebarTab ? { fromSidebarList: true } : undefined);
  }

  /**
   * Fields passed together reach the listener as one change, so status and candidates, for
   * example, don't appear out of step.
   */
  #patch(change: Partial<GroupCreateVM>): void {
    Object.assign(this, change);
    this.notifyListener();
  }
}

const createGroup: ChannelDataSource['createChannel'] = (...request) =>
  sendCreation(() => ZERuv.dataSource.channelDataSource.createChannel(...request));

/**
 * A reply without a group number gives undefined, and the callers then neither upload nor open
 * anything.
 */
function groupOf(reply: { group_no?: string } | undefined): Channel | undefined {
  return reply?.group_no ? new Channel(reply.group_no, CHANNEL_TYPE_GROUP) : undefined;
}

/** The group exists by now, so a failure here must not read as its failure. */
async function uploadPicture(group: Channel, file: File): Promise<boolean> {
  try {
    await ZERuv.dataSource.channelDataSource.uploadGroupAvatar(group, file);
    ZERuv.shared.changeChannelAvatarTag(group);
    return true;
  } catch {
    return false;
  }
}
