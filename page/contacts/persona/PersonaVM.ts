import { LatestAnswer } from '@/framework/requests/latestAnswer';
import { ProviderListener } from '@/framework/viewModel/providerListener';
import { isOboMissing } from './oboService';

/** What the list of personas and the editor of one have in common: a list to load, and changes that may fail. */
export class PersonaVM extends ProviderListener {
  loading = false;
  loadError = false;
  /** This deployment doesn't offer personas. */
  isBackendMissing = false;

  readonly #latest = new LatestAnswer();

  /** Only the newest load counts: an older one may have been answered before the last change. */
  protected async load<Entry>(request: () => Promise<Entry[]>, keep: (entries: Entry[]) => void): Promise<void> {
    const isNewest = this.#latest.begin();
    this.loading = true;
    this.loadError = false;
    this.isBackendMissing = false;
    this.notifyListener();

    const [outcome] = await Promise.allSettled([request()]);
    if (!isNewest()) return;
    keep(outcome.status === 'fulfilled' ? outcome.value : []);
    if (outcome.status === 'rejected') {
      this.isBackendMissing = isOboMissing(outcome.reason);
      this.loadError = !this.isBackendMissing;
    }
    this.loading = false;
    this.notifyListener();
  }
}
