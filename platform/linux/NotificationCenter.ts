import { Emitter } from '../common/Emitter';
import type { NotificationEvents, NotificationOptions, PlatformNotification } from '../types';
import type { BusMessage } from './busWire';
import { type BusService, SessionBus } from './SessionBus';

const SERVICE: BusService = { name: 'org.freedesktop.Notifications', path: '/org/freedesktop/Notifications' };
const URGENCY = { low: 0, normal: 1, critical: 2 };
const CLICK_ACTION = 'default';

/**
 * The desktop's notification service. It is reached over a connection of our own: a helper program would show each
 * message to every account in the process list, and some services report a click only to the connection that asked.
 */
export class NotificationCenter {
  readonly #applicationName: () => string;
  readonly #clickLabel: string;
  readonly #shown = new Map<unknown, Emitter<NotificationEvents>>();
  #connection: Promise<SessionBus> | undefined;

  /** Some desktops offer the click as a button, and only with a label. */
  constructor(applicationName: () => string, clickLabel: string) {
    this.#applicationName = applicationName;
    this.#clickLabel = clickLabel;
  }

  create(options: NotificationOptions): PlatformNotification {
    const events = new Emitter<NotificationEvents>();
    let shownId: Promise<unknown> | undefined;
    return {
      on: events.on.bind(events),
      once: events.once.bind(events),
      show: async () => {
        shownId = this.#show(options, events);
        await shownId;
      },
      close: () => void shownId?.then((id) => this.#close(id, events)).catch(() => {}),
    };
  }

  async #show(options: NotificationOptions, events: Emitter<NotificationEvents>): Promise<unknown> {
    const bus = await this.#bus();
    const [replacedId, icon] = [0, ''];
    const [id] = await bus.call(SERVICE, 'Notify', 'susssasa{sv}i', [
      this.#applicationName(),
      replacedId,
      icon,
      options.title,
      // The service reads the body as markup, and a message's text must not bring links or images along.
      options.body.replaceAll('&', '&amp;').replaceAll('<', '&lt;').replaceAll('>', '&gt;'),
      [CLICK_ACTION, this.#clickLabel, ...options.actions.flatMap(({ text }, index) => [String(index), text])],
      Object.entries({ urgency: ['y', URGENCY[options.urgency]], 'suppress-sound': ['b', options.silent] }),
      options.timeoutType === 'never' ? 0 : -1,
    ]);
    this.#shown.set(id, events);
    return id;
  }

  async #close(id: unknown, events: Emitter<NotificationEvents>): Promise<void> {
    // A service that has restarted gives the same ids again.
    if (this.#shown.get(id) !== events) return;
    this.#closed(id);
    await (await this.#bus()).call(SERVICE, 'CloseNotification', 'u', [id]);
  }

  #closed(id: unknown): void {
    const events = this.#shown.get(id);
    this.#shown.delete(id);
    events?.emit('close');
  }

  #hear({ interface: source, member, body: [id, action] }: BusMessage): void {
    if (source !== SERVICE.name) return;
    if (member === 'NotificationClosed') this.#closed(id);
    if (member !== 'ActionInvoked') return;
    if (action === CLICK_ACTION) this.#shown.get(id)?.emit('click');
    else this.#shown.get(id)?.emit('action', Number(action));
  }

  /** Connects on first use, and again after a failure. */
  #bus(): Promise<SessionBus> {
    const forget = () => {
      this.#connection = undefined;
    };
    if (!this.#connection) {
      this.#connection = SessionBus.open().then(async (bus) => {
        bus.on('signal', (signal) => this.#hear(signal));
        bus.once('closed', forget);
        await bus.listenTo(SERVICE);
        return bus;
      });
      this.#connection.catch(forget);
    }
    return this.#connection;
  }
}
