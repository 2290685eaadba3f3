/*
 * Loads the members of a group page by page, sorts out who is a manager or a bot admin, and
 * carries out changes to these roles. A watcher on the subscriber cache starts a new load when the
 * cached roles differ from those noted at the last one. Role changes go through #change, which
 * reports the outcome and then reloads instead of editing the lists itself. The watcher's stop
 * function doubles as the sign that the view model is mounted, and a LatestAnswer tells an
 * outdated load to give up.
 */
import { ZERuv } from '@/framework/app/ZERuv';
import { beginDeed, succeeds } from '@/framework/controls/deed';
import { toast } from '@/framework/controls/toast';
import { getCurrentImChannelSubscribers } from '@/framework/im/currentImChannels';
import { currentImRuntime } from '@/framework/im/currentImRuntime';
import { LatestAnswer } from '@/framework/requests/latestAnswer';
import { extractErrorMsg } from '@/framework/rest/normalizeApiError';
import { t } from '@/framework/text/i18n';
import { ProviderListener } from '@/framework/viewModel/providerListener';
import { isGroupManagerOrOwner } from '@/im/model/roles';
import { syncGroupDisbandState } from '@/imClient/cache/groupDisband';
import type { Channel, Subscriber } from '@/imClient/records';
import { isBotAdmin } from '../members/memberFacts';

const PAGE_SIZE = 50;
const FAILED = 'base.groupManagement.operationFailed';

/**
 * A function, so that the data source is looked up at the time of a call and not when the module
 * is imported.
 */
const source = () => ZERuv.dataSource.channelDataSource;

/** Who holds a role in a group, and the changes to that. Each change answers whether anything came of it. */
export class GroupManagementVM extends ProviderListener {
  /** Absent until the members are known. The owner counts among the managers. */
  roles?: { managers: Subscriber[]; botAdmins: Subscriber[] };
  loadFailure?: string;

  readonly channel: Channel;
  readonly #latest = new LatestAnswer();
  /** What the cache said of them when they were last asked for. */
  #rolesAtLoad = '';
  /**
   * Set exactly while mounted; load() relies on that.
   */
  #stopWatching: (() => void) | undefined;

  constructor(channel: Channel) {
    super();
    this.channel = channel;
  }

  /** The viewer's, as far as it is known. */
  get ownRole(): number | undefined {
    return getCurrentImChannelSubscribers(this.channel).find(({ uid }) => uid === ZERuv.loginInfo.uid)?.role;
  }

  override didMount(): void {
    // The watcher has to be in place before the first load, which returns at once without it.
    this.#stopWatching = currentImRuntime().channelManager.watchSubscribers(this.channel, () => {
      // A load pages through the whole group, which only a change of roles is worth.
      if (cachedRoles(this.channel) !== this.#rolesAtLoad) void this.load();
    });
    void this.load();
  }

  /**
   * Clearing the field keeps later calls from starting a load, and dropping the latest answer ends
   * one that is still paging.
   */
  override didUnMount(): void {
    this.#stopWatching?.();
    this.#stopWatching = undefined;
    this.#latest.drop();
  }

  override renew(): void {
    void this.load();
  }

  readonly load = async (): Promise<void> => {
    // A role change may finish after the page has closed, and its reload would then fetch the
    // whole group for nobody.
    if (!this.#stopWatching) return;
    const isWanted = this.#latest.begin();
    // Noted before the request goes out. A role that changes while the pages are coming in then
    // differs from this note, and the watcher loads again.
    this.#rolesAtLoad = cachedRoles(this.channel);
    this.loadFailure = undefined;
    this.notifyListener();
    const complain = beginDeed('base.groupManagement.loadFailed');
    try {
      const members = await listAllMembers(this.channel, isWanted);
      // An outdated run may have stopped between two pages, so its list can be incomplete and must
      // not be stored.
      if (!isWanted()) return;
      const managers = members.filter(({ role }) => isGroupManagerOrOwner(role));
      // The two lists are filtered independently of each other.
      this.roles = { managers, botAdmins: members.filter(isBotAdmin) };
    } catch (failure) {
      if (!isWanted()) return;
      // With roles on the page, a failed refresh is only reported and the old lists stay. Without
      // them the reason is kept for the page to show along with a retry.
      if (this.roles) complain(failure);
      else this.loadFailure = extractErrorMsg(failure);
    }
    this.notifyListener();
  };

  addManagers(uids: string[]): Promise<boolean> {
    return this.#change('added', [source().managerAdd(this.channel, uids)]);
  }

  removeManager(uid: string): Promise<boolean> {
    return this.#change('removed', [source().managerRemove(this.channel, [uid])]);
  }

  /** Each bot has a request of its own, so some may fail while the others are set. */
  addBotAdmins(uids: string[]): Promise<boolean> {
    // The requests are already under way when #change receives them; it only waits for their
    // outcome.
    const requests = uids.map((uid) => source().setBotAdmin(this.channel, uid));
    return this.#change('added', requests, uids);
  }

  removeBotAdmin(uid: string): Promise<boolean> {
    return this.#change('removed', [source().removeBotAdmin(this.channel, uid)]);
  }

  async disband(): Promise<void> {
    // The cached group is marked as disbanded only after the server has agreed.
    if (!(await succeeds(source().groupDisband(this.channel), FAILED))) return;
    toast.success(t('base.groupManagement.disbandSuccess'));
    syncGroupDisbandState(currentImRuntime(), this.channel);
  }

  /** The names are those of the requests, to tell which have failed among several. */
  async #change(outcome: 'added' | 'removed', requests: Promise<unknown>[], names: string[] = []): Promise<boolean> {
    const complain = beginDeed(FAILED);
    // Waits for all requests even if one fails, which Promise.all would not do, so that partial
    // success can be told from failure.
    const settled = await Promise.allSettled(requests);
    const reasons = settled.flatMap((each) => (each.status === 'rejected' ? [each.reason] : []));
    // Nothing came of the change. An empty list of requests ends here too, since 0 equals 0.
    if (reasons.length === requests.length) {
      complain(reasons[0]);
      return false;
    }
    // Names and results are matched by position, so both must be in the same order. With three
    // bots of which the second is refused, one reason against three requests passes the check
    // above, the message ends in "(1/3)" and that bot's uid, and the answer is still true. Callers
    // that pass no names have a single request and get the success message here.
    const failed = names.filter((_, index) => settled[index]?.status === 'rejected');
    if (failed.length > 0) complain(`${t(FAILED)} (${failed.length}/${names.length}): ${failed.join(', ')}`);
    else toast.success(t(`base.groupManagement.${outcome}`));
    // Not awaited, so the caller has its answer before the lists are fresh.
    void this.load();
    return true;
  }
}

/**
 * Builds a comparable text such as "a:1,b:2" from the cached managers and bot admins. Ordinary
 * members are left out, so their coming and going doesn't cause a load. The text follows the
 * cache's order, so a mere reordering counts as a change.
 */
function cachedRoles(channel: Channel): string {
  return getCurrentImChannelSubscribers(channel)
    .filter((member) => isGroupManagerOrOwner(member.role) || isBotAdmin(member))
    .map(({ uid, role }) => `${uid}:${role}`)
    .join();
}

async function listAllMembers(channel: Channel, isWanted: () => boolean): Promise<Subscriber[]> {
  // Keyed by uid, because members can move between pages while they are fetched and would
  // otherwise be listed twice. The later entry wins.
  const members = new Map<string, Subscriber>();
  for (let page = 1, hasMore = true; hasMore && isWanted(); page++) {
    const listed = await source().subscribers(channel, { limit: PAGE_SIZE, page });
    for (const member of listed) members.set(member.uid, member);
    // A page that isn't full is the last. With 120 members the pages hold 50, 50 and 20; with
    // exactly 100 a third, empty page is needed to find the end.
    hasMore = listed.length >= PAGE_SIZE;
  }
  return [...members.values()];
}
