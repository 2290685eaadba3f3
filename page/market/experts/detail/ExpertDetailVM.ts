/*
 * Loads one expert or squad for the detail dialog and remembers which member of a squad is open.
 * Mounting reports a view and starts the first load, and unmounting drops the answer that is still
 * awaited. Results, errors and the chosen member all pass through one setter, which also tells the
 * listener to draw again.
 */
import { LatestAnswer } from '@/framework/requests/latestAnswer';
import { t } from '@/framework/text/i18n';
import { ProviderListener } from '@/framework/viewModel/providerListener';
import { readErrorKey } from '../../client/marketFailure';
import { trackSkillView } from '../../client/skillApi';
import { getExpert, getSquad } from '../expertApi';
import type { ExpertDetail, ExpertRef, SquadDetail, SquadMember } from '../records';

const API = { getExpert, getSquad, trackSkillView };

/** One opened expert or squad. */
export class ExpertDetailVM extends ProviderListener {
  detail?: ExpertDetail | SquadDetail;
  /** Why it couldn't be loaded. */
  error = '';
  /** The member of the squad that is looked at. */
  member?: SquadMember;

  readonly #expert: ExpertRef;
  readonly #api: typeof API;
  readonly #latest = new LatestAnswer();

  constructor(expert: ExpertRef, api = API) {
    super();
    this.#expert = expert;
    this.#api = api;
  }

  override didMount(): void {
    // Only a count: nobody needs to know that it failed.
    this.#api.trackSkillView(this.#expert.id).catch(() => {});
    this.load();
  }

  override didUnMount(): void {
    this.#latest.drop();
  }

  /**
   * An arrow function in a field, so that the retry button can take it as a handler without losing
   * "this". Clearing the error first brings the skeleton back; renew alone leaves an old error
   * standing until an answer comes.
   */
  readonly load = (): void => {
    this.#set({ error: '' });
    this.renew();
  };

  /**
   * The kind of the reference decides which request is sent. Success sets only the detail and
   * leaves an older error in place, which the dialog doesn't show once there is a detail.
   */
  override renew(): void {
    const { id, kind } = this.#expert;
    void this.#latest.run<ExpertDetail | SquadDetail>(
      () => (kind === 'squad' ? this.#api.getSquad(id) : this.#api.getExpert(id)),
      (detail) => this.#set({ detail }),
      (failure) => this.#set({ error: t(readErrorKey(failure)) }),
    );
  }

  readonly showMember = (member: SquadMember | undefined): void => this.#set({ member });

  /**
   * Fields changed elsewhere would not reach the screen, as only this notifies. Object.assign also
   * copies undefined, and that is how showMember(undefined) leads back to the squad.
   */
  #set(change: Partial<Pick<ExpertDetailVM, 'detail' | 'error' | 'member'>>): void {
    Object.assign(this, change);
    this.notifyListener();
  }
}
