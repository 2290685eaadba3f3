import { mkdir, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { Connection, Session } from './Connection';
import { poll } from './waiting';

const MANIFEST = {
  manifest_version: 3,
  name: 'Window helper',
  version: '1',
  permissions: ['power', 'browsingData'],
  background: { service_worker: 'worker.js' },
};

/**
 * A few things are open to extensions but not to the debugging protocol. This extension has no code of its own: it is
 * loaded on first use, and the platform runs each call in its worker.
 */
export class HelperExtension {
  readonly #connection: Connection;
  readonly #directory: string;
  #worker: Promise<Session> | undefined;

  constructor(connection: Connection, directory: string) {
    this.#connection = connection;
    this.#directory = directory;
  }

  setZoom(windowId: number, factor: number): Promise<void> {
    return this.#run(
      `chrome.tabs.query({ windowId: ${windowId} }).then(([tab]) => chrome.tabs.setZoom(tab.id, ${factor}))`,
    );
  }

  keepAwake(awake: boolean): Promise<void> {
    return this.#run(awake ? `chrome.power.requestKeepAwake('system')` : 'chrome.power.releaseKeepAwake()');
  }

  /** The browser forgets HTTP credentials whenever it removes cookies, even just those of installed web apps: there are none. */
  clearAuthCache(): Promise<void> {
    return this.#run(`chrome.browsingData.remove({ originTypes: { protectedWeb: true } }, { cookies: true })`);
  }

  async #run(expression: string): Promise<void> {
    this.#worker ??= this.#load().catch((error) => {
      this.#worker = undefined;
      throw error;
    });
    await (await this.#worker).evaluate(expression);
  }

  async #load(): Promise<Session> {
    const { root } = this.#connection;
    await mkdir(this.#directory, { recursive: true });
    await writeFile(join(this.#directory, 'manifest.json'), JSON.stringify(MANIFEST));
    await writeFile(join(this.#directory, 'worker.js'), 'self.started = true;');
    const { id } = await root.send('Extensions.loadUnpacked', { path: this.#directory });

    const target = await poll(async () => {
      const { targetInfos } = await root.send('Target.getTargets');
      return targetInfos.find(({ url }) => url === `chrome-extension://${id}/worker.js`);
    }, 10_000);
    if (!target) throw new Error('The helper extension did not start.');
    const { sessionId } = await root.send('Target.attachToTarget', { targetId: target.targetId, flatten: true });
    const worker = this.#connection.session(sessionId);
    worker.once('ended', () => {
      this.#worker = undefined;
    });
    await poll(() => worker.evaluate<true | undefined>('self.started'), 10_000);
    return worker;
  }
}
