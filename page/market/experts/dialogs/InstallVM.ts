/*
 * Holds the state of the install dialog: two lists, a choice from each, an error and whether an
 * installation runs. Mounting reads the workspaces, the first of them is chosen at once, and each
 * choice of a workspace reads its runtimes and preselects one. Installing is possible only with
 * both chosen. Unmounting drops the awaited lists, but an installation already begun runs on and
 * merely no longer closes anything.
 */
import { beginDeed } from '@/framework/controls/deed';
import { toast } from '@/framework/controls/toast';
import { LatestAnswer } from '@/framework/requests/latestAnswer';
import { t } from '@/framework/text/i18n';
import { ProviderListener } from '@/framework/viewModel/providerListener';
import { failureText } from '../../client/marketFailure';
import type { ExpertRef } from '../records';
import {
  getSkeinRuntimes,
  getSkeinWorkspaces,
  installToSkein,
  isRuntimeReady,
  type SkeinRuntime,
  type SkeinWorkspace,
} from '../skein';

const API = { getSkeinWorkspaces, getSkeinRuntimes, installToSkein };

/** Picks the place in Skein for one expert or squad. */
export class InstallVM extends ProviderListener {
  /** Undefined while they load. */
  workspaces?: readonly SkeinWorkspace[];
  workspaceId = '';
  /** Those of the chosen workspace; undefined while they load. */
  runtimes?: readonly SkeinRuntime[];
  runtimeId = '';
  /** Why there is nothing to choose from, if that couldn't be read. */
  error = '';
  isInstalling = false;

  readonly #expert: ExpertRef;
  readonly #api: typeof API;
  /**
   * Two trackers, so that choosing another workspace replaces only the awaited runtimes and leaves
   * the request for workspaces alone.
   */
  readonly #latestWorkspaces = new LatestAnswer();
  readonly #latestRuntimes = new LatestAnswer();
  /**
   * The installation isn't dropped on unmounting, so install has to look here to learn whether
   * there is still a dialog to close.
   */
  #isOpen = false;

  constructor(expert: ExpertRef, api = API) {
    super();
    this.#expert = expert;
    this.#api = api;
  }

  override didMount(): void {
    this.#isOpen = true;
    this.#loadWorkspaces();
  }

  override didUnMount(): void {
    this.#isOpen = false;
    this.#latestWorkspaces.drop();
    this.#latestRuntimes.drop();
  }

  override renew(): void {
    // Without an error a renewal does nothing, because reading the lists again would reset what
    // the user has chosen.
    if (this.error) this.retry();
  }

  /** After a failure, with what is still missing. */
  readonly retry = (): void => {
    // A workspace can only be set once the workspaces were read, so in that case it was the
    // runtimes that failed. Choosing the same workspace again reads them anew.
    if (this.workspaceId) this.chooseWorkspace(this.workspaceId);
    else this.#loadWorkspaces();
  };

  #loadWorkspaces(): void {
    this.#set({ workspaces: undefined, error: '' });
    void this.#latestWorkspaces.run(
      () => this.#api.getSkeinWorkspaces(),
      (workspaces) => {
        this.#set({ workspaces });
        // With no workspaces this passes '', which turns the runtimes into an empty list;
        // otherwise their field would say "loading" forever.
        this.chooseWorkspace(workspaces[0]?.id ?? '');
      },
      (failure) => this.#set({ workspaces: [], runtimes: [], error: reasonOf(failure) }),
    );
  }

  readonly chooseWorkspace = (workspaceId: string): void => {
    // The old runtime is cleared together with the old list. Otherwise a runtime of the former
    // workspace could be installed to while the new list is loading.
    this.#set({ workspaceId, runtimes: workspaceId ? undefined : [], runtimeId: '', error: '' });
    if (!workspaceId) return;
    // The first ready runtime is preselected, or else the first of all, or '' if there are none.
    // Offline, ready, ready selects the second; a single offline one is selected all the same.
    void this.#latestRuntimes.run(
      () => this.#api.getSkeinRuntimes(workspaceId),
      (runtimes) => this.#set({ runtimes, runtimeId: (runtimes.find(isRuntimeReady) ?? runtimes[0])?.id ?? '' }),
      (failure) => this.#set({ runtimes: [], error: reasonOf(failure) }),
    );
  };

  readonly chooseRuntime = (runtimeId: string): void => this.#set({ runtimeId });

  get mayInstall(): boolean {
    return Boolean(this.workspaceId && this.runtimeId) && !this.isInstalling;
  }

  /** Answers whether the dialog is done. After a failure it stays open with its choices. */
  async install(): Promise<boolean> {
    // Also stops a second call while the first one runs, since mayInstall is false during an
    // installation.
    if (!this.mayInstall) return false;
    const { workspaceId, runtimeId } = this;
    this.#set({ isInstalling: true });
    const complain = beginDeed('mcp.expert.installFailed');
    try {
      await this.#api.installToSkein(this.#expert, { workspaceId, runtimeId });
      toast.success(t('mcp.expert.installSuccess'));
      // The toast above appears in either case, but once the dialog is gone the answer is false,
      // so that onClose isn't called for something already closed.
      return this.#isOpen;
    } catch (failure) {
      complain(reasonOf(failure));
      return false;
    } finally {
      // Runs after success and failure alike; without it the dialog would stay locked after a
      // failure.
      this.#set({ isInstalling: false });
    }
  }

  #set(change: Partial<InstallState>): void {
    Object.assign(this, change);
    this.notifyListener();
  }
}

/**
 * Only plain fields are listed. A getter such as mayInstall has no setter, and Object.assign would
 * throw on it.
 */
type InstallState = Pick<InstallVM, 'workspaces' | 'workspaceId' | 'runtimes' | 'runtimeId' | 'error' | 'isInstalling'>;

/**
 * The fallback text is looked up at each failure, not once when the module loads.
 */
const reasonOf = (failure: unknown) => failureText(failure, t('mcp.expert.installFailed'));
