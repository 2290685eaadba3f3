/*
 * Loads the roster of the current space, leaves out the user and deleted members, and sorts the
 * rest by name. Mounting, a change of space and a click on the contacts menu all lead to `load`,
 * so reads can overlap. `#request` and the captured sync context decide whether an answer still
 * counts, and listeners are notified once when a load starts and again when its answer is taken.
 */
import { ZERuv } from '@/framework/app/ZERuv';
import { extractErrorMsg } from '@/framework/rest/normalizeApiError';
import { ProviderListener } from '@/framework/viewModel/providerListener';
import { captureCurrentImConversationSyncContext } from '@/im/model/syncContext';
import type { SpaceMemberRecord } from '@/im/spaces/spaceRecords';
import { SpaceService } from '@/im/spaces/spaceService';
import { CHANNEL_TYPE_PERSON } from '@/imClient/channelIds';
import { Channel } from '@/imClient/records';

/** Chinese names by their reading, then the others. */
const NAME_ORDER = new Intl.Collator('zh-u-co-pinyin', { numeric: true });

/** The other members of the current space. */
export class ContactsListVM extends ProviderListener {
  /** Whose members these are. */
  spaceId = '';
  /** Missing until they have arrived. */
  members: readonly SpaceMemberRecord[] | undefined;
  /** Why there are none; the text may be empty. */
  failure: string | undefined;

  readonly #spaces: Pick<SpaceService, 'getRoster'>;
  #request = 0;

  constructor(spaces: Pick<SpaceService, 'getRoster'> = SpaceService.shared) {
    super();
    this.#spaces = spaces;
  }

  override didMount(): void {
    ZERuv.mittBus.on('space-changed', this.load);
    ZERuv.mittBus.on('vz:nav-menu-activated', this.#onMenuActivated);
    void this.load();
  }

  override didUnMount(): void {
    ZERuv.mittBus.off('space-changed', this.load);
    ZERuv.mittBus.off('vz:nav-menu-activated', this.#onMenuActivated);
    // No load has this number, so an answer that comes after unmounting is ignored.
    this.#request++;
  }

  open({ uid }: SpaceMemberRecord): void {
    ZERuv.endpoints.showConversation(new Channel(uid, CHANNEL_TYPE_PERSON));
  }

  /** What is shown of the same space stays while it loads, and when that fails. */
  readonly load = async (): Promise<void> => {
    const request = ++this.#request;
    const isSameContext = captureCurrentImConversationSyncContext();
    // With two loads under way as numbers 1 and 2, only number 2 may write its result, whichever
    // answers first.
    const isCurrent = () => request === this.#request && isSameContext();

    // Has to run before `spaceId` is overwritten, or the change would go unnoticed and the old
    // members would stay under the new space.
    if (this.spaceId !== ZERuv.shared.currentSpaceId) this.members = undefined;
    this.spaceId = ZERuv.shared.currentSpaceId;
    this.failure = undefined;
    this.notifyListener();
    if (!this.spaceId) return;

    try {
      const roster = await this.#spaces.getRoster(this.spaceId);
      if (!isCurrent()) return;
      // `filter` makes a new array, so sorting it in place leaves the service's roster as it was.
      this.members = roster
        .filter(({ uid, is_deleted }) => uid !== ZERuv.loginInfo.uid && !is_deleted)
        .sort((a, b) => NAME_ORDER.compare(a.name || a.uid, b.name || b.uid));
    } catch (error) {
      if (!isCurrent()) return;
      this.failure = extractErrorMsg(error);
    }
    this.notifyListener();
  };

  readonly #onMenuActivated = ({ menuId }: { menuId: string }): void => {
    if (menuId === 'contacts') void this.load();
  };
}
