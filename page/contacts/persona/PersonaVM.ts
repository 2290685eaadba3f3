import { toast } from '@/framework/controls/toast';
import { ApiFailure, extractErrorMsg } from '@/framework/rest/normalizeApiError';
import { type TextKey, t } from '@/framework/text/i18n';
import { ProviderListener } from '@/framework/viewModel/providerListener';

/** What the list of personas and the editor of one have in common: a list to load, and changes that may fail. */
export class PersonaVM extends ProviderListener {
  loading = false;
  loadError = false;
  /** This deployment doesn't offer personas. */
  isBackendMissing = false;

  #lastLoad = 0;

  /** Only the newest load counts: an older one may have been answered before the last change. */
  protected async load<Entry>(request: () => Promise<Entry[]>, keep: (entries: Entry[]) => void): Promise<void> {
    const load = ++this.#lastLoad;
    this.loading = true;
    this.loadError = false;
    this.isBackendMissing = false;
    this.notifyListener();

    const [outcome] = await Promise.allSettled([request()]);
    if (load !== this.#lastLoad) return;
    keep(outcome.status === 'fulfilled' ? outcome.value : []);
    if (outcome.status === 'rejected') {
      this.isBackendMissing = outcome.reason instanceof ApiFailure && outcome.reason.status === 404;
      this.loadError = !this.isBackendMissing;
    }
    this.loading = false;
    this.notifyListener();
  }

  /** Answers whether the change went through, and tells the user when it didn't. */
  protected async attempt(change: Promise<unknown>, failureText: TextKey): Promise<boolean> {
    try {
      await change;
      return true;
    } catch (failure) {
      toast.error(extractErrorMsg(failure) || t(failureText));
      return false;
    }
  }
}
