/*
 * Holds the access settings of a document forward and reviews its recipients anew when the targets
 * change, the grant is switched or a retry is asked for. A run clears the old review, gathers
 * facts with `fetchRecipientFacts`, lets `reviewRecipients` judge them and stores the result,
 * reporting through `#onChange`. `state` presents this to the picker together with the callbacks
 * that change it, and `payload` turns the same review into the uids to grant. A run that is no
 * longer the newest stores nothing.
 */
import { LatestAnswer } from '@/framework/requests/latestAnswer';
import type { ForwardItem, GrantOptions, GrantRole } from '@/im/services/overlayHost';
import { SpaceBotService } from '@/im/services/spaceBotService';
import { isPersonTarget } from '../forwardItems';
import type { Bot, BotReviewState, GrantState } from '../pickerState';
import type { GrantPayload } from './grantPayload';
import { fetchRecipientFacts } from './recipientFacts';
import { type RecipientReview, reviewRecipients } from './reviewRecipients';

/** The access that a document's recipients get with the forward, and the review of who they are. */
export class ForwardGrant {
  readonly #options: GrantOptions;
  readonly #nameOf: (channelId: string) => string | undefined;
  readonly #onChange: () => void;
  readonly #latestReview = new LatestAnswer();
  #enabled = false;
  #role: GrantRole;
  #targets: readonly ForwardItem[] = [];
  /** Always for the present targets. */
  #review?: RecipientReview;
  #reviewFailed = false;
  /**
   * Uids that were switched off, not those left on, so a bot that a review newly finds starts out
   * selected.
   */
  #deselected = new Set<string>();
  botPreview: ReadonlyMap<string, readonly Bot[]> = new Map();

  constructor(options: GrantOptions, nameOf: (channelId: string) => string | undefined, onChange: () => void) {
    this.#options = options;
    this.#nameOf = nameOf;
    this.#onChange = onChange;
    this.#role = this.#defaultRole;
  }

  get state(): GrantState {
    // `every` is true for an empty list, so without targets there is no member count either.
    // Threads count as groups here.
    const hasGroup = !this.#targets.every(isPersonTarget);
    return {
      canGrant: this.#options.canGrant === true,
      disabledReason: this.#options.disabledReason,
      enabled: this.#enabled,
      role: this.#role,
      targetMemberCount: hasGroup ? this.#review?.people.size : undefined,
      bots: this.#enabled ? this.#reviewState() : undefined,
      // Switching on resets the role to the default. Switching off also goes through `#runReview`,
      // which clears the review, reports the change and stops there.
      onEnabledChange: (enabled) => {
        this.#enabled = enabled;
        if (enabled) this.#role = this.#defaultRole;
        void this.#runReview();
      },
      onRoleChange: (role) => {
        this.#role = role;
        this.#onChange();
      },
    };
  }

  /** A grant is wanted, but it isn't known yet for whom. */
  get isUndecided(): boolean {
    return this.#enabled && !this.#review;
  }

  /**
   * Undefined when the grant is off, but also while a review is pending or after it failed.
   * `isUndecided` tells these cases apart, so it has to be asked too.
   */
  get payload(): GrantPayload | undefined {
    if (!this.#review) return undefined;
    const principalsByTarget = this.#review.principalsByTarget.map((target) => ({
      ...target,
      uids: target.uids.filter((uid) => !this.#deselected.has(uid)),
    }));
    return { role: this.#role, principalsByTarget };
  }

  setTargets(targets: readonly ForwardItem[]): void {
    this.#targets = targets;
    void this.#runReview();
  }

  /** The preview only informs, so after a failure there simply is none. */
  async loadPreview(): Promise<void> {
    const roster = await SpaceBotService.listShared(this.#options.spaceId ?? '').catch(() => []);
    const byOwner = new Map<string, Bot[]>();
    for (const { uid, name, creator_uid: owner } of roster) {
      // A bot without an owner is left out, since the preview is looked up by owner.
      if (owner) byOwner.set(owner, [...(byOwner.get(owner) ?? []), { uid, name: name || uid }]);
    }
    this.botPreview = byOwner;
    this.#onChange();
  }

  stop(): void {
    this.#latestReview.drop();
  }

  get #defaultRole(): GrantRole {
    return this.#options.defaultRole ?? 'reader';
  }

  async #runReview(): Promise<void> {
    // Begun before `#enabled` is checked, so that switching off also outdates a review still under
    // way.
    const isNewest = this.#latestReview.begin();
    this.#review = undefined;
    this.#reviewFailed = false;
    this.#onChange();
    if (!this.#enabled) return;

    // The handler turns a failure into undefined, which is what marks it below. An outdated run
    // fails by design, so only the newest one is logged.
    const review = await fetchRecipientFacts(this.#targets, this.#options.spaceId, isNewest)
      .then(reviewRecipients)
      .catch((error) => void (isNewest() && console.warn('[forward] the recipients could not be reviewed', error)));
    if (!isNewest()) return;
    this.#review = review;
    this.#reviewFailed = !review;
    if (review) {
      const botUids = review.botGroups.flatMap(({ bots }) => bots.map(({ uid }) => uid));
      // Forgets choices about bots that are no longer among the recipients. After a failed review
      // they all stay, so a retry doesn't lose them.
      this.#deselected = new Set(botUids.filter((uid) => this.#deselected.has(uid)));
    }
    this.#onChange();
  }

  #reviewState(): BotReviewState {
    const review = this.#review;
    const groups = (review?.botGroups ?? []).map(({ key, lookupId, name, bots }) => ({
      uid: key,
      name: this.#nameOf(lookupId) || review?.people.get(lookupId) || name,
      bots: bots.map((bot) => ({ ...bot, selected: !this.#deselected.has(bot.uid) })),
    }));
    return {
      ready: review !== undefined,
      error: this.#reviewFailed,
      peopleCount: review?.people.size ?? 0,
      botCount: groups.flatMap(({ bots }) => bots).filter(({ selected }) => selected).length,
      groups,
      retry: () => void this.#runReview(),
      toggleBot: (uid) => {
        // `delete` returns true if the uid was switched off, which selects it again; otherwise it
        // is added. The review itself doesn't depend on the selection and needs no new run.
        if (!this.#deselected.delete(uid)) this.#deselected.add(uid);
        this.#onChange();
      },
    };
  }
}
