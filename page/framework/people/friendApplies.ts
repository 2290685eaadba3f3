/*
 * Stores friend requests as one JSON array in session storage, with no copy in memory: each read
 * parses the array and each change rewrites it whole. Adding also invokes the
 * friendApplyDataChange endpoints, while updating stays silent. Marking all as read touches a
 * separate counter and the service, not the stored requests.
 */
import { isJsonObject } from '@/imClient/frames';
import { EndpointCategory } from '../registry/endpointKeys';
import type { EndpointManager } from '../registry/endpointManager';
import type { APIClient } from '../rest/apiClient';
import type { LoginInfo } from '../session/loginInfo';
import { safeSessionStorage } from '../session/safeStorage';

export const FriendApplyState = { apply: 0, accepted: 1 } as const;
export type FriendApplyState = (typeof FriendApplyState)[keyof typeof FriendApplyState];

export interface FriendApply {
  /** Who asks. */
  uid: string;
  to_name: string;
  /** The request's message. */
  remark: string;
  status: FriendApplyState;
  token: string;
  unread: boolean;
  createdAt: number;
}

interface Collaborators {
  loginInfo: LoginInfo;
  apiClient: APIClient;
  endpointManager: EndpointManager;
}

/** The friend requests that this window has received, kept per user in its storage. */
export class FriendApplies {
  readonly #with: Collaborators;

  constructor(collaborators: Collaborators) {
    this.#with = collaborators;
  }

  /**
   * Computed on each access, so the list follows the login: uid 'me' gives 'mefriendApplys'.
   */
  get key(): string {
    return `${this.#with.loginInfo.uid}friendApplys`;
  }

  /** Newest first. */
  list(): FriendApply[] {
    try {
      // A missing entry reads as an empty array. Broken JSON, or JSON that is no array, throws
      // inside this block and ends as an empty list.
      const stored: unknown[] = JSON.parse(safeSessionStorage.getItem(this.key) || '[]');
      return stored
        .filter(isJsonObject)
        .map(toFriendApply)
        .sort((a, b) => b.createdAt - a.createdAt);
    } catch (error) {
      console.error('Failed to parse friend apply data:', error);
      return [];
    }
  }

  /** Replaces an earlier request of the same person. */
  add(request: FriendApply): void {
    this.#store([...this.list().filter(({ uid }) => uid !== request.uid), request]);
    this.#with.endpointManager.invokes(EndpointCategory.friendApplyDataChange);
  }

  update(request: FriendApply): void {
    const requests = this.list();
    const index = requests.findIndex(({ uid }) => uid === request.uid);
    // The copy from with() keeps the request's place; one from an unknown person is dropped.
    if (index >= 0) this.#store(requests.with(index, request));
  }

  async markAllRead(): Promise<void> {
    const { loginInfo, apiClient } = this.#with;
    // The local count is zeroed before the service answers, and stays 0 if the delete fails and
    // rejects to the caller.
    if (loginInfo.isLogined()) safeSessionStorage.setItem(`${loginInfo.uid}-friend-applys-unread-count`, '0');
    await apiClient.delete('/user/reddot/friendApply');
  }

  #store(requests: FriendApply[]): void {
    safeSessionStorage.setItem(this.key, JSON.stringify(requests));
  }
}

/**
 * A createdAt that is missing or no number becomes 0, since NaN would upset the sort by time.
 */
function toFriendApply(stored: Record<string, unknown>): FriendApply {
  return {
    uid: String(stored.uid ?? ''),
    to_name: String(stored.to_name ?? ''),
    remark: String(stored.remark ?? ''),
    status: stored.status === FriendApplyState.accepted ? FriendApplyState.accepted : FriendApplyState.apply,
    token: String(stored.token ?? ''),
    unread: Boolean(stored.unread),
    createdAt: Number(stored.createdAt) || 0,
  };
}
