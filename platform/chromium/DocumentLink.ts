/*
 * Carries messages between the shell and the top document of one page, over the debugging
 * protocol. `install` registers one script for an isolated world and one for the page's own world.
 * What the document says arrives through the `toShell` binding, is decoded by the context's wire
 * and goes to the listener; what the shell says is split by that wire and handed to `fromShell`
 * piece by piece. The current context is the shared state: it is replaced with each document and
 * decides whose messages count.
 */
import { randomUUID } from 'node:crypto';
import { errorText } from '../common/MessageRouter';
import type { Page } from './Browser';
import { linkWorlds } from './injected/linkWorlds';
import { installMenu } from './injected/menu';
import { startPageWorld } from './injected/pageWorld';
import { startShellWorld } from './injected/shellWorld';
import { installTextMenu } from './injected/textMenu';
import { installWindowRules } from './injected/windowRules';
import { createWire, type ToDocument, type ToShell, type Wire } from './injected/wire';

export interface LinkSetup {
  ownOrigin: string;
  bridgeSource: string;
  bridgeArguments: string[];
  developerTools: boolean;
}

/** What a document tells without waiting for an answer. */
export type Notice = Exclude<ToShell, { id: number }>;

interface LinkListener {
  notice(notice: Notice): void;
  request(channel: string, values: unknown[]): Promise<unknown>;
}

/**
 * Binding events name their context by `id`, while calls into it are addressed by `uniqueId`, so
 * both are kept.
 */
interface IsolatedContext {
  id: number;
  uniqueId: string;
  wire: Wire<ToDocument, ToShell>;
}

const WORLD = 'shell';

const base64 = {
  // The offset and length matter: an array may view just a part of a larger buffer, whose other
  // bytes would be encoded too.
  encode: (bytes: Uint8Array) => Buffer.from(bytes.buffer, bytes.byteOffset, bytes.byteLength).toString('base64'),
  decode: (text: string) => new Uint8Array(Buffer.from(text, 'base64')),
};

/** The shell's end of the channel to a page's top document, whichever that is at the moment. */
export class DocumentLink {
  readonly #page: Page;
  readonly #listener: LinkListener;
  #context: IsolatedContext | undefined;

  constructor(page: Page, listener: LinkListener) {
    this.#page = page;
    this.#listener = listener;
    const { session, frameId } = page;
    session.on('Runtime.executionContextCreated', ({ context: { id, uniqueId, name, auxData } }) => {
      // Subframes get a world of the same name, so without the frame check an embedded page would
      // take over the link.
      if (name === WORLD && auxData?.frameId === frameId) this.#context = { id, uniqueId, wire: createWire(base64) };
    });
    session.on('Runtime.executionContextsCleared', () => {
      this.#context = undefined;
    });
    session.on('Runtime.bindingCalled', ({ payload, executionContextId }) => {
      // What a document says after it has been replaced is dropped: nobody may take it for the new one's word.
      const context = this.#context;
      const message = context?.id === executionContextId ? context.wire.read(payload) : undefined;
      if (context && message) this.#receive(message, context);
    });
  }

  /** From now on both scripts run in each new document, the isolated one first. */
  async install(setup: LinkSetup): Promise<void> {
    const { session } = this.#page;
    const handshake = randomUUID();
    const { ownOrigin, developerTools } = setup;
    const shellSetup = { handshake, arguments: setup.bridgeArguments, ownOrigin, developerTools };
    // The functions travel as source text, so they can use nothing from their modules' scope:
    // helpers come in as arguments. The line break after the bridge's source keeps a closing line
    // comment there from swallowing the bracket.
    const shellWorld = `(${startShellWorld})(${JSON.stringify(shellSetup)}, {
      createWire: ${createWire}, linkWorlds: ${linkWorlds},
      installMenu: ${installMenu}, installTextMenu: ${installTextMenu}, installWindowRules: ${installWindowRules},
    }, (bridgeHost) => {\n${setup.bridgeSource}\n})`;
    const pageWorld = `(${startPageWorld})(${JSON.stringify({ handshake, ownOrigin })}, ${linkWorlds})`;
    // The binding is confined to the isolated world, so the page's own scripts find no `toShell`.
    await Promise.all([
      session.send('Runtime.enable'),
      session.send('Runtime.addBinding', { name: 'toShell', executionContextName: WORLD }),
      session.send('Page.addScriptToEvaluateOnNewDocument', { source: `'use strict';${shellWorld}`, worldName: WORLD }),
      session.send('Page.addScriptToEvaluateOnNewDocument', { source: `'use strict';${pageWorld}` }),
    ]);
  }

  send(message: ToDocument, context = this.#context): void {
    // Without a context there is nobody to tell, and the message is dropped silently.
    for (const value of context?.wire.write(message) ?? []) {
      this.#page.session.post('Runtime.callFunctionOn', {
        functionDeclaration: '(piece) => fromShell(piece)',
        arguments: [{ value }],
        uniqueContextId: context?.uniqueId,
      });
    }
  }

  #receive(message: ToShell, context: IsolatedContext): void {
    if (!('id' in message)) {
      this.#listener.notice(message);
      return;
    }
    const { id } = message;
    const answer =
      message.kind === 'request' ? this.#listener.request(message.channel, message.values) : this.#pathOf(id, context);
    // The reply goes to the document that asked, never to its successor.
    answer
      .then((value) => this.send({ kind: 'reply', id, value }, context))
      .catch((error) => this.send({ kind: 'reply', id, error: errorText(error) }, context));
  }

  async #pathOf(id: number, context: IsolatedContext): Promise<string> {
    const { session } = this.#page;
    // The id becomes part of an expression, so it is forced to a number: 7 gives
    // `askedFiles.get(7)`, other text gives `NaN`.
    const file = { expression: `askedFiles.get(${Number(id)})`, uniqueContextId: context.uniqueId };
    const { objectId } = (await session.send('Runtime.evaluate', file)).result;
    // The handle would keep the file object alive in the page, so it is released even when the
    // lookup fails.
    const { path } = await session
      .send('DOM.getFileInfo', { objectId })
      .finally(() => session.post('Runtime.releaseObject', { objectId }));
    return path;
  }
}
