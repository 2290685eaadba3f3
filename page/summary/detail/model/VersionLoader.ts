/*
 * Fetches one version history of a task through the request it is given and patches it into the
 * store, under whichever of the two keys was picked at construction. Clearing puts the empty
 * history under that same key.
 */
import { LatestAnswer } from '@/framework/requests/latestAnswer';
import type { SummaryVersionList } from '../../service/records';
import type { DetailStore } from './DetailStore';
import { NO_VERSIONS } from './state';

/** Keeps one of the page's two version lists. */
export class VersionLoader {
  readonly #store: DetailStore;
  readonly #history: 'versions' | 'personalVersions';
  readonly #request: (taskId: number) => Promise<SummaryVersionList>;
  readonly #answers = new LatestAnswer();

  constructor(
    store: DetailStore,
    history: 'versions' | 'personalVersions',
    request: (taskId: number) => Promise<SummaryVersionList>,
  ) {
    this.#store = store;
    this.#history = history;
    this.#request = request;
  }

  async load(taskId: number): Promise<void> {
    // A reply without versions is stored as an empty list, and keep_limit is renamed to keepLimit.
    await this.#answers.run(
      () => this.#request(taskId),
      ({ versions = [], keep_limit }) => this.#store.patch({ [this.#history]: { versions, keepLimit: keep_limit } }),
      () => this.clear(),
    );
  }

  clear(): void {
    this.#answers.drop();
    this.#store.patch({ [this.#history]: NO_VERSIONS });
  }
}
