/*
 * Keeps one value owned by the shell in step with it for a settings page. Mounting reads the
 * value, a change sends a request, and both take the same path, which ends by storing the reply
 * and notifying the listeners.
 */
import type { DesktopIpcBridge } from '@shared/desktopRecords';
import { beginDeed } from '@/framework/controls/deed';
import { getDesktopIpcBridge } from '@/framework/desktop/desktopBridge';
import { LatestAnswer } from '@/framework/requests/latestAnswer';
import { ProviderListener } from '@/framework/viewModel/providerListener';
import type { RuntimeEnvironment } from '../environment';
import type { SettingsKey } from '../settingsTexts';

type Request<Value> = (ipc: DesktopIpcBridge) => Promise<Value>;

/** One record that the shell owns. It shows what the shell has answered, never what was asked for. */
export class ShellSettingVM<Value> extends ProviderListener {
  /** None until it is read, and after a read that failed. */
  value: Value | undefined;
  /**
   * True from before the first read until a wanted reply arrives; it also locks out further
   * changes.
   */
  isBusy: boolean;

  readonly #ipc: DesktopIpcBridge | undefined;
  readonly #read: Request<Value>;
  readonly #readFailure: SettingsKey | undefined;
  readonly #answers = new LatestAnswer();

  constructor({ capabilities }: RuntimeEnvironment, read: Request<Value>, readFailure?: SettingsKey) {
    super();
    this.#ipc = capabilities.has('shellSettings') ? getDesktopIpcBridge() : undefined;
    this.#read = read;
    this.#readFailure = readFailure;
    // Set before mounting, so that the first render already counts as loading. Without a shell
    // nothing will be asked, and the page can say so at once.
    this.isBusy = this.hasShell;
  }

  get hasShell(): boolean {
    return this.#ipc !== undefined;
  }

  get isLoading(): boolean {
    return this.isBusy && this.value === undefined;
  }

  override didMount(): void {
    void this.#ask(this.#read, this.#readFailure);
  }

  override didUnMount(): void {
    this.#answers.drop();
  }

  /** One at a time: while the shell is being asked, nothing happens. */
  change(request: Request<Value>, failure: SettingsKey = 'value.saveFailed'): void {
    // Without a shell this passes, and #ask returns at once.
    if (!this.isBusy) void this.#ask(request, failure);
  }

  async #ask(request: Request<Value>, failure: SettingsKey | undefined): Promise<void> {
    if (!this.#ipc) return;
    const isWanted = this.#answers.begin();
    this.isBusy = true;
    const complain = failure && beginDeed(`base.navRail.settingsCenter.${failure}`);
    this.notifyListener();
    // A failed request counts as answered with the value already held, so the control returns to
    // it and the busy state ends.
    const reply = await request(this.#ipc).catch(() => {
      complain?.();
      return this.value;
    });
    // An unwanted reply must neither change the value nor notify.
    if (!isWanted()) return;
    this.value = reply;
    this.isBusy = false;
    this.notifyListener();
  }
}
