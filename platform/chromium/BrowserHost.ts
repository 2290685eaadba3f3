import { Emitter } from '../common/Emitter';
import { Browser, type BrowserOptions } from './Browser';
import { createRecoveryBudget } from './waiting';

type BrowserHostEvents = {
  /** Before anybody else gets to use this run. */
  started: [Browser];
  /** The browser can't be started, or keeps crashing. */
  failed: [error: unknown];
};

/** Starts the browser when it is first needed, and again when it is needed after a crash. */
export class BrowserHost extends Emitter<BrowserHostEvents> {
  readonly #options: () => Promise<BrowserOptions>;
  readonly #mayRecover = createRecoveryBudget();
  #current: Promise<Browser> | undefined;
  #hasRun = false;

  constructor(options: () => Promise<BrowserOptions>) {
    super();
    this.#options = options;
  }

  browser(): Promise<Browser> {
    if (!this.#current) {
      this.#current = this.#start();
      this.#current.catch((error) => this.emit('failed', error));
    }
    return this.#current;
  }

  async stop(): Promise<void> {
    const browser = await this.#current?.catch(() => undefined);
    await browser?.stop();
  }

  async #start(): Promise<Browser> {
    const options = await this.#options();
    if (this.#hasRun && !this.#mayRecover()) throw new Error('The browser keeps crashing.');
    this.#hasRun = true;
    const browser = await Browser.start(options);
    void browser.ended.then(() => {
      this.#current = undefined;
    });
    this.emit('started', browser);
    return browser;
  }
}
