import { type QuickMuteStore, quickMuteStore } from '@/base/quickMute/quickMuteStore';
import { defaultQuickMuteTime } from '@/base/quickMute/quickMuteTime';
import { ProviderListener } from '@/framework/viewModel/providerListener';

export type QuickMuteAction = 'manual' | '30m' | '1h' | 'custom' | 'resume';

type Store = Pick<QuickMuteStore, 'getState' | 'subscribe' | 'setMute' | 'resume'>;

/** What lasts only while the menu is open. A failure goes with the time that its retry would need. */
interface OpenMenu {
  customOpen: boolean;
  /** Local time, as the field writes it. */
  customTime: string;
  failedAction?: QuickMuteAction;
}

/** The rail's menu that pauses notifications. */
export class QuickMuteVM extends ProviderListener {
  /** Missing until the store has answered. */
  active: boolean | undefined;
  menu: OpenMenu | undefined;

  readonly #store: Store;
  #busy = false;
  #unsubscribe: (() => void) | undefined;

  constructor(store: Store = quickMuteStore) {
    super();
    this.#store = store;
  }

  get disabled(): boolean {
    return this.#busy || this.active === undefined;
  }

  override didMount(): void {
    this.#unsubscribe = this.#store.subscribe(this.#take);
    void this.#store.getState().then(this.#take);
  }

  override didUnMount(): void {
    this.#unsubscribe?.();
    this.#unsubscribe = undefined;
  }

  setOpen(open: boolean): void {
    this.menu = open ? { customOpen: false, customTime: defaultQuickMuteTime() } : undefined;
    this.notifyListener();
  }

  changeMenu(changes: Partial<OpenMenu>): void {
    this.menu &&= { ...this.menu, ...changes };
    this.notifyListener();
  }

  async choose(action: QuickMuteAction): Promise<void> {
    const { menu } = this;
    if (!menu) return;
    const endAt = new Date(menu.customTime).getTime();
    if (action === 'custom' && !(endAt > Date.now())) {
      this.changeMenu({ failedAction: action });
      return;
    }

    this.#busy = true;
    this.changeMenu({ failedAction: undefined });
    try {
      this.#take(await this.#send(action, endAt));
      this.menu = undefined;
    } catch {
      // Also when the user has closed the menu meanwhile: they must not believe that they are muted.
      this.menu = { ...menu, failedAction: action };
    }
    this.#busy = false;
    this.notifyListener();
  }

  #send(action: QuickMuteAction, endAt: number) {
    if (action === 'resume') return this.#store.resume();
    return this.#store.setMute(action === 'custom' ? { duration: action, endAt } : { duration: action });
  }

  readonly #take = ({ active }: { active: boolean }): void => {
    if (!this.#unsubscribe) return;
    this.active = active;
    this.notifyListener();
  };
}
