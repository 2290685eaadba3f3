import { ZERuv } from '@/framework/app/ZERuv';
import { beginDeed } from '@/framework/controls/deed';
import { KeptInput } from '@/framework/leaving/kept/KeptInput';
import { CHOICE } from '@/framework/leaving/kept/keptDrafts';
import { type TextKey, t } from '@/framework/text/i18n';
import { ProviderListener } from '@/framework/viewModel/providerListener';
import type { RequestScope } from '../client/marketRequest';
import { cancelReview, type PublishInput, publishPlugin } from '../client/reviewApi';
import { messageOf } from '../client/skillRequest';
import type { ListingResult, ReviewRequest } from '../records/reviews';
import { PageToast } from './PageToast';

/** The notice after a new version, which some spaces approve by themselves. It has taken the place of the draft. */
export function submittedText({ status, pluginId }: Pick<ReviewRequest, 'status' | 'pluginId'>): string {
  changelogOf(pluginId).forget();
  return t(status === 'approved' ? 'skillMarket.plugin.publishedToast' : 'skillMarket.review.submittedToast');
}

/** The notice after a publication. */
export function publishedText({ displayStatus }: Pick<ListingResult, 'displayStatus'>): string {
  const isInReview = displayStatus === 'pending_review';
  return t(isInReview ? 'skillMarket.review.submittedToast' : 'skillMarket.plugin.publishedToast');
}

/**
 * For the reviewers of a draft, which itself has no place for it: the draft may be published later, from its row. Whoever
 * signs out isn't asked about it, for it may have been sent.
 */
const changelogOf = (pluginId: string) => new KeptInput<string>(`${CHOICE}changelog:${pluginId}`);

/** For a form that has just saved a draft, whether it publishes that or not. */
export function keepChangelog({ pluginId, changelog }: PublishInput): void {
  if (changelog) changelogOf(pluginId).keep(changelog);
}

/** A request for review may be withdrawn or refused and made again, so only what is listed forgets its changelog. */
async function publishAndTell(publish: () => Promise<ListingResult>, pluginId: string): Promise<string> {
  const changelog = changelogOf(pluginId);
  const result = await publish();
  if (result.displayStatus !== 'pending_review') changelog.forget();
  return publishedText(result);
}

/** Publishes what a form has just saved. A failure says that the draft is there, so that nobody makes a second one. */
export async function publishSaved(input: PublishInput, scope: RequestScope, publish = publishPlugin): Promise<string> {
  try {
    return await publishAndTell(() => publish(input, scope), input.pluginId);
  } catch (failure) {
    const reason = messageOf(failure, t('skillMarket.review.submitFailed'));
    throw new Error(`${reason} ${t('skillMarket.review.draftSavedHint')}`);
  }
}

interface Collaborators {
  /** Reads the list again, also after a failure, so that it shows what the service really holds. */
  reload(): void;
  notices?: PageToast;
  publish?: typeof publishPlugin;
  withdraw?: typeof cancelReview;
}

/** What the rows of one's own publications do at once. A row takes no second action while its first one runs. */
export class ListingActions extends ProviderListener {
  readonly #busy = new Set<string>();
  readonly #with: Required<Collaborators>;
  #isMounted = false;

  constructor({ reload, notices = new PageToast(), publish = publishPlugin, withdraw = cancelReview }: Collaborators) {
    super();
    this.#with = { reload, notices, publish, withdraw };
  }

  override didMount(): void {
    this.#isMounted = true;
  }

  override didUnMount(): void {
    this.#isMounted = false;
  }

  isBusy(pluginId: string): boolean {
    return this.#busy.has(pluginId);
  }

  publish(pluginId: string, version: string | undefined): Promise<void> {
    const changelog = changelogOf(pluginId).read();
    const publish = () => this.#with.publish({ pluginId, version, changelog });
    return this.run(pluginId, () => publishAndTell(publish, pluginId), 'skillMarket.review.submitFailed');
  }

  withdraw(pluginId: string, reviewId: string): Promise<void> {
    const withdraw = async () => {
      await this.#with.withdraw(reviewId);
      return t('skillMarket.review.canceledToast');
    };
    return this.run(pluginId, withdraw, 'skillMarket.review.cancelFailed');
  }

  /**
   * Runs an action that answers its notice. That also reaches a user who has left the page and would take a failure for
   * done, but nobody in another space.
   */
  async run(pluginId: string, action: () => Promise<string>, failed: TextKey): Promise<void> {
    if (this.#busy.has(pluginId)) return;
    const spaceId = ZERuv.shared.currentSpaceId;
    this.#setBusy(pluginId, true);
    const complain = beginDeed(failed, pluginId);
    const tell = await action().then(
      (text) => () => this.#with.notices.show(text),
      (failure: unknown) => () => complain(messageOf(failure, '')),
    );
    this.#setBusy(pluginId, false);
    if (spaceId !== ZERuv.shared.currentSpaceId) return;
    tell();
    if (this.#isMounted) this.#with.reload();
  }

  #setBusy(pluginId: string, busy: boolean): void {
    if (busy) this.#busy.add(pluginId);
    else this.#busy.delete(pluginId);
    this.notifyListener();
  }
}
