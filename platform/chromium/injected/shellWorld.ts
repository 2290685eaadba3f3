/*
 * Connects a document's bridge script with the shell on one side and the page's world on the
 * other. Outgoing messages are cut into string pieces for `toShell`; pieces that come in through
 * `fromShell` are joined and go by kind to listeners, the menus or a waiting request. The page's
 * world announces itself by one handshake event, which links the two worlds and starts the bridge
 * script.
 */
import type { BridgeHost, BridgeListener } from '../../types';
import type { linkWorlds } from './linkWorlds';
import type { installMenu } from './menu';
import type { PageWorldEntry, ShellWorldEntry } from './pageWorld';
import type { installTextMenu } from './textMenu';
import type { installWindowRules } from './windowRules';
import type { createWire, DocumentMenu, ToDocument, ToShell } from './wire';

/** The globals of the isolated world, by which the platform and this script reach each other. */
interface ShellWorldGlobals {
  toShell(piece: string): void;
  fromShell(piece: string): void;
  /**
   * Files whose path is being asked for, by request id. The message carries only the id.
   */
  askedFiles: Map<number, File>;
}

interface Parts {
  createWire: typeof createWire;
  linkWorlds: typeof linkWorlds;
  installMenu: typeof installMenu;
  installTextMenu: typeof installTextMenu;
  installWindowRules: typeof installWindowRules;
}

/** Runs in the isolated world of each document. It alone holds the channel to the shell. */
export function startShellWorld(
  setup: { handshake: string; arguments: string[]; ownOrigin: string; developerTools: boolean },
  parts: Parts,
  runBridgeScript: (bridgeHost: BridgeHost) => void,
): void {
  if (window !== window.top) return;
  const world = globalThis as unknown as ShellWorldGlobals;
  const wire = parts.createWire<ToShell, ToDocument>({
    encode: (bytes) => (bytes as unknown as { toBase64(): string }).toBase64(),
    decode: (text) => (Uint8Array as unknown as { fromBase64(text: string): Uint8Array }).fromBase64(text),
  });
  const awaited = new Map<number, { resolve(value: unknown): void; reject(error: Error): void }>();
  let listeners: { channel: string; listener: BridgeListener; once: boolean }[] = [];
  let lastId = 0;

  function post(message: ToShell): void {
    // The reader joins pieces in one buffer, so those of two messages must not mix; this loop
    // sends a whole message in one go.
    for (const piece of wire.write(message)) world.toShell(piece);
  }

  function request(message: Extract<ToShell, { id: number }>): Promise<unknown> {
    return new Promise((resolve, reject) => {
      // A value that can't be packed throws here, which rejects the promise and leaves no entry in
      // `awaited`.
      post(message);
      awaited.set(message.id, { resolve, reject });
    });
  }

  function deliver(channel: string, payload: unknown): void {
    // The list is taken before the `once` entries go, so listeners may add or remove others
    // meanwhile. With one lasting and one `once` listener, the first event calls both and the
    // second calls one.
    const due = listeners.filter((entry) => entry.channel === channel);
    listeners = listeners.filter((entry) => !(entry.once && entry.channel === channel));
    for (const { listener } of due) {
      try {
        listener(payload);
      } catch (error) {
        console.error(error);
      }
    }
  }

  const run = (command: number) => post({ kind: 'command', command });
  let textEntries: DocumentMenu['textEntries'] = [];
  // The order counts: these parts all catch keydown on the window, and listeners run as they were
  // added. An open text menu thus takes its arrows, Enter and Escape before the menu bar can.
  const openTextMenu = parts.installTextMenu(run);
  const requestWindow = parts.installWindowRules(post, setup, (event) => openTextMenu(event, textEntries));
  const setMenu = parts.installMenu(run);

  world.askedFiles = new Map();
  world.fromShell = (piece) => {
    const message = wire.read(piece);
    if (message?.kind === 'event') deliver(message.channel, message.payload);
    if (message?.kind === 'menu') {
      setMenu(message.menu);
      textEntries = message.menu.textEntries;
    }
    if (message?.kind === 'reply') {
      // A reply to an unknown id is dropped. Only an undefined `error` means success; even an
      // empty one rejects.
      const waiter = awaited.get(message.id);
      awaited.delete(message.id);
      if (message.error === undefined) waiter?.resolve(message.value);
      else waiter?.reject(new Error(message.error));
    }
  };

  const servePage: ShellWorldEntry = (wish) => {
    if ('newWindow' in wish) return void requestWindow(String(wish.newWindow));
    // The page's world asks only on the own origin, but a foreign page can speak in its place.
    if (location.origin !== setup.ownOrigin) return undefined;
    // `invoke` draws from the same counter, so the two kinds of request can't take each other's
    // replies.
    const id = ++lastId;
    world.askedFiles.set(id, wish.pathOf);
    return request({ kind: 'filePath', id })
      .then(String)
      .finally(() => world.askedFiles.delete(id));
  };

  function meetPageWorld(event: Event): void {
    const carrier = (event as MouseEvent).relatedTarget;
    if (!carrier) return;
    const expose = parts.linkWorlds<PageWorldEntry>(carrier, 'shell', servePage);
    // This runs within the page world's dispatch of the handshake, so what the script exposes at
    // once is in place when that dispatch returns.
    runBridgeScript({
      arguments: setup.arguments,
      documentAddress: location.href,
      send: (channel, ...values) => post({ kind: 'message', channel, values }),
      invoke: (channel, ...values) => request({ kind: 'request', id: ++lastId, channel, values }),
      on: (channel, listener) => void listeners.push({ channel, listener, once: false }),
      once: (channel, listener) => void listeners.push({ channel, listener, once: true }),
      removeListener(channel, listener) {
        // One call removes one entry, the latest: a listener added twice stays on once.
        const index = listeners.findLastIndex((entry) => entry.channel === channel && entry.listener === listener);
        if (index >= 0) listeners.splice(index, 1);
      },
      expose: (name, value) => expose({ name, value }),
    });
  }
  window.addEventListener(setup.handshake, meetPageWorld, { once: true });
  // Sent last, when `fromShell` can already take what the shell sends back.
  post({ kind: 'started' });
}
