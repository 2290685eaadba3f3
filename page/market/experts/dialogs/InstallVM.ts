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
  isInstalling = false;

  readonly #expert: ExpertRef;
  readonly #api: typeof API;
  readonly #latestWorkspaces = new LatestAnswer();
  readonly #latestRuntimes = new LatestAnswer();

  constructor(expert: ExpertRef, api = API) {
    super();
    this.#expert = expert;
    this.#api = api;
  }

  override didMount(): void {
    void this.#latestWorkspaces.run(
      () => this.#api.getSkeinWorkspaces(),
      (workspaces) => {
        this.#set({ workspaces });
        this.chooseWorkspace(workspaces[0]?.id ?? '');
      },
      (failure) => {
        this.#set({ workspaces: [], runtimes: [] });
        tellFailure(failure);
      },
    );
  }

  override didUnMount(): void {
    this.#latestWorkspaces.drop();
    this.#latestRuntimes.drop();
  }

  readonly chooseWorkspace = (workspaceId: string): void => {
    this.#set({ workspaceId, runtimes: workspaceId ? undefined : [], runtimeId: '' });
    if (!workspaceId) return;
    void this.#latestRuntimes.run(
      () => this.#api.getSkeinRuntimes(workspaceId),
      (runtimes) => this.#set({ runtimes, runtimeId: (runtimes.find(isRuntimeReady) ?? runtimes[0])?.id ?? '' }),
      (failure) => {
        this.#set({ runtimes: [] });
        tellFailure(failure);
      },
    );
  };

  readonly chooseRuntime = (runtimeId: string): void => this.#set({ runtimeId });

  get mayInstall(): boolean {
    return Boolean(this.workspaceId && this.runtimeId) && !this.isInstalling;
  }

  /** Answers whether it is there now. After a failure the choices stay. */
  async install(): Promise<boolean> {
    if (!this.mayInstall) return false;
    const { workspaceId, runtimeId } = this;
    this.#set({ isInstalling: true });
    try {
      await this.#api.installToSkein(this.#expert, { workspaceId, runtimeId });
      toast.success(t('mcp.expert.installSuccess'));
      return true;
    } catch (failure) {
      tellFailure(failure);
      return false;
    } finally {
      this.#set({ isInstalling: false });
    }
  }

  #set(
    change: Partial<Pick<InstallVM, 'workspaces' | 'workspaceId' | 'runtimes' | 'runtimeId' | 'isInstalling'>>,
  ): void {
    Object.assign(this, change);
    this.notifyListener();
  }
}

function tellFailure(failure: unknown): void {
  toast.error(failureText(failure, t('mcp.expert.installFailed')));
}
