/*
 * Supplies the people selector with its rows, treating each person as a chat candidate whose
 * `chat_id` is the uid. The people come from one of two ways: `load` fetches them with the given
 * loader, or the caller pushes them in through `follow`. Both end in `#show`, which stores the
 * status and the people before the rows are listed.
 */
import { LatestAnswer } from '@/framework/requests/latestAnswer';
import { remarkOr } from '@/im/channels/channelName';
import type { ChatCandidate } from '../../service/records';
import { ChoiceVM } from './ChoiceVM';
import { type ChoiceRow, listMembers, type MemberTab } from './chatRows';
import { type MemberCandidate, memberToChat, type People } from './members';

const TABS = ['all', 'managers', 'normal'] as const satisfies MemberTab[];

interface MemberChoiceOptions {
  selected: readonly MemberCandidate[];
  maxSelect: number;
  /** Absent when the caller loads the people, and tells of them by `follow`. */
  loadPeople?(): Promise<People>;
  /** Also before anybody's role is known. */
  hasRoles: boolean;
}

export class MemberChoiceVM extends ChoiceVM<MemberTab> {
  readonly #options: MemberChoiceOptions;
  readonly #latest = new LatestAnswer();
  #people: People = { members: [], roles: new Map() };

  constructor(options: MemberChoiceOptions) {
    super({ chosen: options.selected.map(memberToChat), maxSelect: options.maxSelect, tab: 'all' });
    this.#options = options;
  }

  override didUnMount(): void {
    this.#latest.drop();
  }

  get tabs(): readonly MemberTab[] {
    // One known role is enough to offer the role tabs when `hasRoles` is false.
    return this.#options.hasRoles || this.#people.roles.size > 0 ? TABS : ['all'];
  }

  readonly load = (): void => {
    const { loadPeople } = this.#options;
    // Mounting calls `load` in either case; without a loader the status is left for `follow` to
    // set.
    if (!loadPeople) return;
    this.#show('loading');
    void this.#latest.run(
      loadPeople,
      (people) => this.#show('ready', people),
      () => this.#show('failed'),
    );
  };

  /** The people that the caller has by now. Nobody else can stay chosen. */
  follow(status: MemberChoiceVM['status'], people: People): void {
    // Waits for 'ready', because a list that is still loading may be empty and would clear the
    // choice. With a and b chosen and only b and c present, b stays. This does not count as a
    // change by the user.
    if (status === 'ready') {
      const uids = new Set(people.members.map(({ uid }) => uid));
      this.chosen = this.chosen.filter(({ chat_id }) => uids.has(chat_id));
    }
    this.#show(status, people);
  }

  override nameOf({ chat_id, name }: ChatCandidate): string {
    return remarkOr(chat_id, name);
  }

  /**
   * Without `people` the ones from before are kept, so loading again or failing leaves the rows in
   * place.
   */
  #show(status: MemberChoiceVM['status'], people = this.#people): void {
    this.status = status;
    this.#people = people;
    this.refresh();
  }

  protected listRows(): ChoiceRow[] {
    // Converts the members at each listing, so the rows match the chosen entries by id and not by
    // object.
    const { members, roles } = this.#people;
    return listMembers(members.map(memberToChat), roles, this.tab, this.keyword);
  }
}
