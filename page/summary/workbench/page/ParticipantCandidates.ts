/*
 * Loads the people who can be chosen for the present scope and holds them, with the state of
 * loading, for a listener. A scope has to come in through follow before load can do anything. A
 * new source key throws the former people away, while an equal one keeps them, whatever else in
 * the scope has changed.
 */
import { LatestAnswer } from '@/framework/requests/latestAnswer';
import { ProviderListener } from '@/framework/viewModel/providerListener';
import { CHANNEL_TYPE_GROUP } from '@/imClient/channelIds';
import { loadPeopleOfAll, type People } from '../../selectors/choice/members';
import type { SummaryMessagingPort } from '../../service/messaging';
import { participantSourceKey } from '../model/scope';
import type { SummaryWorkbenchScope } from '../protocol/records';

const NOBODY: People = { members: [], roles: new Map() };

/** The people who may take part in a summary of the present scope. They change with its groups. */
export class ParticipantCandidates extends ProviderListener {
  status: 'idle' | 'loading' | 'ready' | 'failed' = 'idle';
  people = NOBODY;

  readonly #spaceId: string;
  readonly #messaging: SummaryMessagingPort;
  readonly #latest = new LatestAnswer();
  #scope?: SummaryWorkbenchScope;
  #sourceKey?: string;

  constructor(spaceId: string, messaging: SummaryMessagingPort) {
    super();
    this.#spaceId = spaceId;
    this.#messaging = messaging;
  }

  /** Asks by itself only when somebody has been chosen, who must still belong there. */
  follow(scope: SummaryWorkbenchScope): void {
    this.#scope = scope;
    const sourceKey = participantSourceKey(scope);
    if (sourceKey !== this.#sourceKey) {
      this.#sourceKey = sourceKey;
      this.#latest.drop();
      // Left at 'loading' or 'ready' from the former groups, the status would make load return
      // early for the new ones.
      this.status = 'idle';
      this.people = NOBODY;
    }
    if (scope.participants.length > 0 && this.status === 'idle') this.load();
  }

  readonly load = (): void => {
    // After 'failed' a further call tries again, whereas follow starts a load only from 'idle'.
    if (!this.#scope || !this.#sourceKey || this.status === 'loading' || this.status === 'ready') return;
    const groups = this.#scope.selectedChannels.map(({ chatId }) => ({
      channelID: chatId,
      channelType: CHANNEL_TYPE_GROUP,
    }));
    // Set before the request starts, so that a second call in the meantime stops at the guard
    // above.
    this.status = 'loading';
    this.notifyListener();
    void this.#latest.run(
      () => loadPeopleOfAll(groups, this.#spaceId, this.#messaging),
      (people) => this.#settle('ready', people),
      () => this.#settle('failed', NOBODY),
    );
  };

  /** For a page that has closed. */
  stop(): void {
    this.#latest.drop();
  }

  #settle(status: 'ready' | 'failed', people: People): void {
    this.status = status;
    this.people = people;
    this.notifyListener();
  }
}
