import { ZERuv } from '@/framework/app/ZERuv';
import { currentImRuntime } from '@/framework/im/currentImRuntime';
import { FriendApplyState } from '@/framework/people/friendApplies';
import { apiPath } from '@/framework/rest/apiPath';
import { listOf } from '@/im/sources/sourceRecords';
import { SpaceDataVM } from '../lists/SpaceDataVM';

const PAGE_SIZE = 999;

/** The second also comes when another window of the user has accepted a request. */
const FRIEND_COMMANDS = ['friendRequest', 'friendAccept'];

export interface ReceivedRequest {
  /** Who asks. */
  to_uid: string;
  to_name: string;
  /** The request's message. */
  remark?: string;
  status: FriendApplyState;
  token?: string;
}

/** The friend requests that the user has received. */
export class NewFriendVM extends SpaceDataVM<ReceivedRequest[]> {
  /** Whose requests are being accepted. */
  readonly accepting = new Set<string>();

  override didMount(): void {
    clearRedDot();
    super.didMount();
  }

  protected async fetch() {
    const param = { page_index: 1, page_size: PAGE_SIZE };
    const requests = listOf(await ZERuv.apiClient.get<ReceivedRequest[]>('/friend/apply', { param }));
    // With nothing to show, a dot that the first try left standing could never be explained.
    if (!this.data && requests.length === 0) clearRedDot();
    return requests;
  }

  protected override follow() {
    return [
      currentImRuntime().chatManager.addCommandListener(({ content }) => {
        if (FRIEND_COMMANDS.includes(content.cmd)) void this.load();
      }),
    ];
  }

  /** A failure needs no message: the request keeps its button, or stays listed as accepted. */
  async friendSure({ to_uid: uid, token = '' }: ReceivedRequest): Promise<void> {
    this.accepting.add(uid);
    this.notifyListener();
    try {
      await ZERuv.dataSource.commonDataSource.friendSure(token);
      this.data = this.data?.map((each) =>
        each.to_uid === uid ? { ...each, status: FriendApplyState.accepted } : each,
      );
      void this.#remove(uid);
    } catch (error) {
      console.warn('[NewFriend] accepting failed:', error);
    }
    this.accepting.delete(uid);
    this.notifyListener();
  }

  async #remove(uid: string): Promise<void> {
    try {
      await ZERuv.apiClient.delete(apiPath`/friend/apply/${uid}`);
      await this.load();
    } catch (error) {
      console.warn('[NewFriend] an accepted request stays listed:', error);
    }
  }
}

function clearRedDot(): void {
  ZERuv.shared.friendApplyMarkAllReaded().catch((error) => console.warn('[NewFriend] the red dot stays:', error));
}
