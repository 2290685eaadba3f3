/*
 * Keeps one space's roster and runs role changes and removals on it. A removal first asks, then
 * both go through #changeMember, which sends the request, reads the roster again and reports
 * success only if the new roster shows the change. One counter ties the answers to the newest
 * request, and the open question is kept as a handle that also locks the panel. Rights are taken
 * from the host's current role each time, not stored.
 */
import { ZERuv } from '@/framework/app/ZERuv';
import { copyWithToast } from '@/framework/clipboard/copyWithToast';
import { beginDeed } from '@/framework/controls/deed';
import { toast } from '@/framework/controls/toast';
import { type ConfirmHandle, vzConfirm } from '@/framework/controls/vzConfirm';
import { type TextKey, t } from '@/framework/text/i18n';
import { ProviderListener } from '@/framework/viewModel/providerListener';
import type { SPACE_ROLE_ADMIN, SPACE_ROLE_MEMBER } from '@/im/model/roles';
import type { SpaceMemberRecord, SpaceRecord } from '@/im/spaces/spaceRecords';
import { SpaceService } from '@/im/spaces/spaceService';
import { canManageRoles, canRemoveMember } from './memberRights';

export interface SpaceMembersHost {
  /** Its role is the signed-in user's. */
  space: Pick<SpaceRecord, 'space_id' | 'name' | 'role'>;
  onClose: () => void;
}

/**
 * What sets a role change apart from a removal; the sequence around it is shared in #changeMember.
 */
interface RosterChange {
  send: (spaceId: string) => Promise<unknown>;
  /** Whether the member, as listed afterwards, shows the change. The service's reply alone doesn't prove it. */
  tookEffect: (member: SpaceMemberRecord | undefined) => boolean;
  doneText: TextKey;
  failedText: TextKey;
}

/** The roster of one space and the changes to it, one at a time. */
export class SpaceMembersVM extends ProviderListener {
  members: SpaceMemberRecord[] = [];
  loading = true;
  loadError = false;
  changing = false;

  readonly #host: () => SpaceMembersHost;
  readonly #service: SpaceService;
  /** Raised by every load, change, closing and unmounting: only the newest request's answer counts. */
  #requestId = 0;
  /**
   * Set exactly while the question is open, and therefore part of locked. Clearing it without a
   * notification would leave the buttons disabled on screen.
   */
  #removalConfirmation: ConfirmHandle | undefined;

  constructor(host: () => SpaceMembersHost, service = SpaceService.shared) {
    super();
    this.#host = host;
    this.#service = service;
  }

  /** A change runs, or waits for its confirmation. */
  get locked(): boolean {
    return this.changing || this.#removalConfirmation !== undefined;
  }

  override didMount(): void {
    void this.loadMembers();
  }

  override didUnMount(): void {
    // Makes answers still under way outdated, so they no longer touch the state or raise a toast.
    this.#requestId++;
    this.dismissConfirmation();
  }

  async loadMembers(): Promise<void> {
    const requestId = ++this.#requestId;
    this.dismissConfirmation();
    // Emptied before the request: until the roster arrives #manageable finds nobody, so no change
    // can start from old rows.
    this.members = [];
    this.loading = true;
    this.loadError = false;
    this.notifyListener();

    const members = await this.#freshRoster().catch(() => undefined);
    if (requestId !== this.#requestId) return;
    this.members = members ?? [];
    this.loading = false;
    // An empty roster is a success, since only a rejected request leaves members undefined.
    this.loadError = !members;
    this.notifyListener();
  }

  async handleInvite(): Promise<void> {
    const invite = this.#service.createInvite(this.#host().space.space_id);
    // Passes on the promise instead of awaiting the link, so that copying begins within the click,
    // as browsers may demand for clipboard access.
    const link = invite.then(({ invite_url }) => invite_url);
    await copyWithToast(link, 'base.spaceMembers.inviteCopied', 'base.spaceMembers.inviteFailed');
  }

  handleClose(): void {
    // A running change has to report its outcome first. An open question doesn't hold the panel
    // back; it is withdrawn below.
    if (this.changing) return;
    this.#requestId++;
    this.dismissConfirmation();
    this.#host().onClose();
  }

  handleRemove(uid: string): void {
    const member = this.#manageable(uid);
    const { currentSpaceId } = ZERuv.shared;
    // A current space other than the panel's blocks the removal, while an empty current space
    // doesn't.
    if (!member || this.locked || (currentSpaceId && currentSpaceId !== this.#host().space.space_id)) return;

    // Taken before the dialog opens and compared when "Remove" is pressed. If anything differs,
    // the question closes without a request.
    const askedUnder = this.#circumstances(uid);
    this.#removalConfirmation = vzConfirm({
      title: t('base.spaceMembers.removeTitle'),
      content: t('base.spaceMembers.removeContent', { values: { name: member.name || uid } }),
      okText: t('base.spaceMembers.remove'),
      okType: 'danger',
      maskClosable: false,
      closeOnEsc: false,
      onCancel: () => this.dismissConfirmation(),
      onOk: async () => {
        if (askedUnder === this.#circumstances(uid)) await this.#remove(uid);
        // Runs after the removal has ended, so the dialog stays open and the panel locked until
        // the outcome is known.
        this.dismissConfirmation();
      },
    });
    this.notifyListener();
  }

  async handleRoleChange(uid: string, role: typeof SPACE_ROLE_MEMBER | typeof SPACE_ROLE_ADMIN): Promise<void> {
    if (this.locked || !canManageRoles(this.#user)) return;
    await this.#changeMember(uid, {
      send: (spaceId) => this.#service.updateMemberRole(spaceId, uid, role),
      tookEffect: (member) => member?.role === role,
      doneText: 'base.spaceMembers.roleUpdated',
      failedText: 'base.spaceMembers.roleUpdateFailed',
    });
  }

  dismissConfirmation(): void {
    // Several paths lead here, among them cancelling, closing, a reload and a changed role, so a
    // second call must do nothing.
    if (!this.#removalConfirmation) return;
    this.#removalConfirmation.destroy();
    this.#removalConfirmation = undefined;
    this.notifyListener();
  }

  get #user() {
    return { uid: ZERuv.loginInfo.uid, role: this.#host().space.role };
  }

  #manageable(uid: string): SpaceMemberRecord | undefined {
    // Answers the member only if they are listed and the user may remove them; role changes pass
    // this check as well.
    return this.members.find((member) => member.uid === uid && canRemoveMember(this.#user, member));
  }

  /** All that has to stay the same between the question and its answer for the answer to count. */
  #circumstances(uid: string): string {
    const { loginInfo, shared } = ZERuv;
    const memberRole = this.#manageable(uid)?.role;
    // Joined to a string so that two states compare by value. With request 4, space "a", session
    // 2, user role 2 and member role 0 it is "4,a,2,2,0"; if the member has gone, the last place
    // is empty.
    return [this.#requestId, shared.currentSpaceId, loginInfo.sessionRevision, this.#user.role, memberRole].join();
  }

  #remove(uid: string): Promise<void> {
    return this.#changeMember(uid, {
      send: (spaceId) => this.#service.removeMembers(spaceId, [uid]),
      tookEffect: (member) => !member,
      doneText: 'base.spaceMembers.removed',
      failedText: 'base.spaceMembers.removeFailed',
    });
  }

  async #changeMember(uid: string, change: RosterChange): Promise<void> {
    // Tests changing and not locked: a confirmed removal arrives while its own question is still
    // open, and locked would make it refuse itself.
    if (this.changing || !this.#manageable(uid)) return;
    const requestId = ++this.#requestId;
    const isCurrent = () => requestId === this.#requestId;
    this.changing = true;
    this.notifyListener();

    const complain = beginDeed(change.failedText, uid);
    // Turns a rejection into false, so the roster is read again in either case.
    const isSent = await change.send(this.#host().space.space_id).then(
      () => true,
      () => false,
    );
    // After a failure too: somebody else may have changed the member meanwhile.
    const members = isCurrent() ? await this.#freshRoster().catch(() => undefined) : undefined;
    if (!isCurrent()) return;

    // Three things must hold: the request succeeded, the roster could be read, and it shows the
    // change. A role change that was accepted but is still listed with the old role ends in the
    // complaint.
    if (isSent && members && change.tookEffect(members.find((member) => member.uid === uid)))
      toast.success(t(change.doneText));
    else complain();
    // If the second read failed, the rows from before the change stay.
    this.members = members ?? this.members;
    this.changing = false;
    this.notifyListener();
  }

  #freshRoster(): Promise<SpaceMemberRecord[]> {
    // An age of 0 rules out a stored roster, which could still show the state before a change.
    return this.#service.getRoster(this.#host().space.space_id, { maxAgeMs: 0 });
  }
}
