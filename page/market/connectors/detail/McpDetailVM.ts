/*
 * Holds the state of one opened connector and makes its requests. Mounting reports a view and
 * starts the first load; unmounting drops the pending read. Changes to the detail, the error and
 * the deletion state go through one setter, which also notifies the listener.
 */
import { beginDeed } from '@/framework/controls/deed';
import { LatestAnswer } from '@/framework/requests/latestAnswer';
import { t } from '@/framework/text/i18n';
import { ProviderListener } from '@/framework/viewModel/providerListener';
import { failureText, readErrorKey } from '../../client/marketFailure';
import { deleteMcp, fetchMcpDetail, trackMcpView } from '../connectorApi';
import type { McpDetail } from '../records';

/**
 * The default for the constructor's second parameter, through which other functions of the same
 * shape can be passed in.
 */
const API = { deleteMcp, fetchMcpDetail, trackMcpView };

/** One opened connector, which its owner can delete here. */
export class McpDetailVM extends ProviderListener {
  detail?: McpDetail;
  /** Why it couldn't be loaded. */
  error = '';
  /**
   * Goes from 'none' to 'asked' to 'running'. A finished request leads back to 'asked', and `keep`
   * to 'none'.
   */
  deletion: 'none' | 'asked' | 'running' = 'none';

  readonly #mcpId: string;
  readonly #api: typeof API;
  readonly #latest = new LatestAnswer();
  #isOpen = false;

  constructor(mcpId: string, api = API) {
    super();
    this.#mcpId = mcpId;
    this.#api = api;
  }

  override didMount(): void {
    this.#isOpen = true;
    // Not awaited, so the load doesn't wait for it; trackMcpView swallows its own failures.
    void this.#api.trackMcpView(this.#mcpId);
    this.load();
  }

  override didUnMount(): void {
    this.#isOpen = false;
    this.#latest.drop();
  }

  readonly load = (): void => {
    this.#set({ error: '' });
    this.renew();
  };

  /**
   * Reads again without clearing anything first. If that fails, an earlier detail stays.
   */
  override renew(): void {
    void this.#latest.run(
      () => this.#api.fetchMcpDetail(this.#mcpId),
      (detail) => this.#set({ detail }),
      (failure) => this.#set({ error: t(readErrorKey(failure)) }),
    );
  }

  readonly askToDelete = (): void => this.#set({ deletion: 'asked' });
  readonly keep = (): void => this.#set({ deletion: 'none' });

  /** Answers whether it is gone and the dialog still there. After a failure the question stands again. */
  readonly delete = async (): Promise<boolean> => {
    // A second click during the request must not send another one.
    if (this.deletion === 'running') return false;
    this.#set({ deletion: 'running' });
    const complain = beginDeed('mcp.delete.failed');
    try {
      await this.#api.deleteMcp(this.#mcpId);
      // Looked up after the wait, because the dialog may have been unmounted in between.
      return this.#isOpen;
    } catch (failure) {
      complain(failureText(failure, ''));
      return false;
    } finally {
      // Runs after a success too, before the caller gets its answer.
      this.#set({ deletion: 'asked' });
    }
  };

  #set(change: Partial<Pick<McpDetailVM, 'detail' | 'error' | 'deletion'>>): void {
    Object.assign(this, change);
    this.notifyListener();
  }
}
