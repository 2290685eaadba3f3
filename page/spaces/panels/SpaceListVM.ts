/*
 * Loads the user's spaces, decides whether one of them is to be selected unasked, and creates
 * invitations. Both kinds of load run through #load and differ in the function that picks a space
 * from the new list. State changes here first, then the listener is told; the selection itself is
 * not kept but handed to the host.
 */
import { beginDeed } from '@/framework/controls/deed';
import type { SpaceRecord } from '@/im/spaces/spaceRecords';
import { SpaceService } from '@/im/spaces/spaceService';
import { RequestVM } from '../RequestVM';

export interface SpaceListHost {
  selectedSpaceId?: string;
  onSelect: (space: SpaceRecord) => void;
}

export interface SpaceInvitation {
  spaceName: string;
  code: string;
}

export class SpaceListVM extends RequestVM {
  spaces: SpaceRecord[] = [];
  loading = true;
  showJoinModal = false;
  /** The id of the space whose invitation is being created. */
  inviteLoading = '';
  /** What the invite dialog shows; without it the dialog is closed. */
  invitation: SpaceInvitation | undefined;

  readonly #host: () => SpaceListHost;
  readonly #service: SpaceService;
  #latestLoad = 0;

  constructor(host: () => SpaceListHost, service = SpaceService.shared) {
    super();
    this.#host = host;
    this.#service = service;
  }

  override didMount(): void {
    void this.loadSpaces();
  }

  /** Answers the list that it holds afterwards: after a failure, the previous one. */
  loadSpaces(): Promise<SpaceRecord[]> {
    // The host is asked when the answer arrives, not when the load starts, so a space chosen in
    // the meantime prevents the automatic choice. Two spaces or none select nothing.
    return this.#load((spaces) => (spaces.length === 1 && !this.#host().selectedSpaceId ? spaces[0] : undefined));
  }

  /**
   * Reloads first, because onSelect needs the full record and the dialog gives only an id. An id
   * that the new list lacks, such as an empty one, selects nothing.
   */
  async selectJoined(spaceId: string): Promise<void> {
    await this.#load((spaces) => spaces.find((space) => space.space_id === spaceId));
  }

  setJoinModal(shown: boolean): void {
    this.showJoinModal = shown;
    this.notifyListener();
  }

  async invite({ space_id, name }: SpaceRecord): Promise<void> {
    // One invitation at a time, whichever row asks. Both handlers below clear the id again;
    // otherwise further clicks would stay blocked.
    if (this.inviteLoading) return;
    this.inviteLoading = space_id;
    const complain = beginDeed('base.spaceList.createInviteFailed', space_id);
    this.notifyListener();
    await this.settle(
      this.#service.createInvite(space_id),
      ({ invite_code }) => {
        this.inviteLoading = '';
        this.invitation = { spaceName: name, code: invite_code };
      },
      () => {
        this.inviteLoading = '';
        complain();
      },
    );
  }

  closeInvitation(): void {
    this.invitation = undefined;
    this.notifyListener();
  }

  async #load(choose: (spaces: SpaceRecord[]) => SpaceRecord | undefined): Promise<SpaceRecord[]> {
    const load = ++this.#latestLoad;
    const finish = (spaces?: SpaceRecord[]) => {
      // With loads 1 and 2 under way, the answer to 1 finds the counter at 2 and leaves the list,
      // the spinner and the selection to load 2.
      if (load !== this.#latestLoad) return;
      this.loading = false;
      // A failed load ends the spinner but keeps the old rows and selects nothing.
      if (!spaces) return;
      this.spaces = spaces;
      const chosen = choose(spaces);
      if (chosen) this.#host().onSelect(chosen);
    };
    this.loading = true;
    this.notifyListener();
    await this.settle(this.#service.getMySpaces(), finish, () => finish());
    return this.spaces;
  }
}
