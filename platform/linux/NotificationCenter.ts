import { execFile, spawn } from 'node:child_process';
import { createInterface } from 'node:readline';
import { Emitter } from '../common/Emitter';
import type { NotificationEvents, NotificationOptions, PlatformNotification } from '../types';

const SERVICE = 'org.freedesktop.Notifications';
const TARGET = ['--session', '--dest', SERVICE, '--object-path', '/org/freedesktop/Notifications'];
const URGENCY = { low: 0, normal: 1, critical: 2 };
const CLICK_ACTION = 'default';

/** The desktop's notification service, reached through `gdbus`. */
export class NotificationCenter {
  readonly #applicationName: () => string;
  readonly #shown = new Map<number, Emitter<NotificationEvents>>();
  #isWatching = false;

  constructor(applicationName: () => string) {
    this.#applicationName = applicationName;
  }

  create(options: NotificationOptions): PlatformNotification {
    const events = new Emitter<NotificationEvents>();
    let shownId: Promise<number> | undefined;
    return {
      on: events.on.bind(events),
      once: events.once.bind(events),
      show: async () => {
        shownId = this.#show(options, events);
        await shownId;
      },
      close: () => void shownId?.then((id) => this.#close(id)).catch(() => {}),
    };
  }

  async #show(options: NotificationOptions, events: Emitter<NotificationEvents>): Promise<number> {
    this.#watch();
    const actions = [CLICK_ACTION, '', ...options.actions.flatMap(({ text }, index) => [String(index), text])];
    const reply = await call('Notify', [
      quote(this.#applicationName()),
      'uint32 0',
      quote(''),
      quote(options.title),
      // The service reads the body as markup, and a message's text must not bring links or images along.
      quote(options.body.replaceAll('&', '&amp;').replaceAll('<', '&lt;').replaceAll('>', '&gt;')),
      `[${actions.map(quote).join(', ')}]`,
      `{'urgency': <byte ${URGENCY[options.urgency]}>, 'suppress-sound': <${options.silent}>}`,
      options.timeoutType === 'never' ? 'int32 0' : 'int32 -1',
    ]);
    const id = Number(/uint32 (\d+)/.exec(reply)?.[1]);
    this.#shown.set(id, events);
    return id;
  }

  async #close(id: number): Promise<void> {
    if (this.#shown.has(id)) await call('CloseNotification', [`uint32 ${id}`]).finally(() => this.#closed(id));
  }

  #closed(id: number): void {
    const events = this.#shown.get(id);
    this.#shown.delete(id);
    events?.emit('close');
  }

  #watch(): void {
    if (this.#isWatching) return;
    this.#isWatching = true;
    const monitor = spawn('gdbus', ['monitor', ...TARGET], { stdio: ['ignore', 'pipe', 'ignore'] });
    const stop = () => monitor.kill();
    process.once('exit', stop);
    monitor
      .on('error', () => {})
      .once('close', () => {
        process.off('exit', stop);
        this.#isWatching = false;
      });
    createInterface(monitor.stdout).on('line', (line) => {
      const [, signal, id, action] = /\.(ActionInvoked|NotificationClosed) \(uint32 (\d+), '?(\w*)/.exec(line) ?? [];
      const events = this.#shown.get(Number(id));
      if (signal === 'NotificationClosed') this.#closed(Number(id));
      else if (action === CLICK_ACTION) events?.emit('click');
      else events?.emit('action', Number(action));
    });
  }
}

function call(method: string, values: string[]): Promise<string> {
  return new Promise((resolve, reject) => {
    const command = ['call', ...TARGET, '--timeout', '5', '--method', `${SERVICE}.${method}`, ...values];
    // The error's own message would quote the command, and the notification's text with it.
    execFile('gdbus', command, (error, output) => {
      if (error) reject(new Error('The desktop has no notification service that answers'));
      else resolve(output);
    });
  });
}

/** A text in the notation that `gdbus` parses, in ASCII only, whatever the locale. */
function quote(text: string): string {
  const escaped = text
    .toWellFormed()
    .replaceAll('\0', '')
    .replace(/[^\w ]/gu, (character) => `\\U${character.codePointAt(0)?.toString(16).padStart(8, '0')}`);
  return `'${escaped}'`;
}
