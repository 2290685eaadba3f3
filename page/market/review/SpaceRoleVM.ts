/*
 * Finds out which role the user has in the current space and follows it from space to space. A
 * change that names the role is taken at its word; otherwise `#resolve` forgets the old role and
 * `renew` looks it up in the list of spaces. `#latest` is dropped at each such turn, so a late
 * answer can't overwrite newer knowledge.
 */
import { subscribeBus } from '@/framework/app/bus';
import { ZERuv } from '@/framework/app/ZERuv';
import { LatestAnswer } from '@/framework/requests/latestAnswer';
import { ProviderListener } from '@/framework/viewModel/providerListener';
import { loadMySpaces } from '@/im/spaces/mySpaces';
import { isSpaceReviewerRole } from '../records/vocabulary';

/** The user's role in the current space. */
export class SpaceRoleVM extends ProviderListener {
  /** Nothing while it isn't known. */
  role?: number;
  isLoading = true;

  readonly #loadSpaces: typeof loadMySpaces;
  readonly #latest = new LatestAnswer();
  #stopListening: (() => void) | undefined;

  constructor(loadSpaces = loadMySpaces) {
    super();
    this.#loadSpaces = loadSpaces;
  }

  get isReviewer(): boolean {
    return isSpaceReviewerRole(this.role);
  }

  override didMount(): void {
    this.#stopListening = subscribeBus('space-changed', (space) => {
      // The type is checked rather than the truth of the value, because 0 is a role too.
      const isKnown = space?.space_id === ZERuv.shared.currentSpaceId && typeof space.role === 'number';
      if (!isKnown) return this.#resolve();
      this.#latest.drop();
      this.#set(space.role, false);
    });
    this.#resolve();
  }

  override didUnMount(): void {
    this.#stopListening?.();
    this.#latest.drop();
  }

  #resolve(): void {
    this.#latest.drop();
    // Without a current space there is nothing to wait for: `isLoading` is false and `renew`
    // returns at once.
    this.#set(undefined, ZERuv.shared.currentSpaceId !== '');
    this.renew();
  }

  override renew(): void {
    const spaceId = ZERuv.shared.currentSpaceId;
    if (!spaceId) return;
    void this.#latest.run(
      this.#loadSpaces,
      (spaces) => {
        // The space has changed while the list was on its way, so the search starts over for the
        // new one.
        if (spaceId !== ZERuv.shared.currentSpaceId) return this.#resolve();
        this.#set(spaces.find(({ space_id }) => space_id === spaceId)?.role, false);
      },
      () => this.#set(this.role, false),
    );
  }

  #set(role: number | undefined, isLoading: boolean): void {
    Object.assign(this, { role, isLoading });
    this.notifyListener();
  }
}
