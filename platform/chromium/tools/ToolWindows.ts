import { randomUUID } from 'node:crypto';
import { MessageRouter } from '../../common/MessageRouter';
import type { BridgeHost } from '../../types';
import { ChromiumWindow, type WindowSurroundings } from '../ChromiumWindow';
import { NOT_FOUND, type Served, serveBytes } from '../pageFiles';

/** Apart from the page's origin, so that the page can neither script these windows nor pass its zoom on to them. */
export const TOOL_ORIGIN = 'https://tools.invalid';

type ToolSurroundings = Pick<WindowSurroundings, 'host' | 'display' | 'words'>;

interface Tool<Data> {
  width: number;
  height: number;
  parent?: ChromiumWindow | undefined;
  style: string;
  /** Served beside the document, by name. */
  files?: Record<string, Buffer>;
  /** Draws the window. It travels as source text, like the functions of `injected`, and `data` as JSON. */
  draw(host: BridgeHost, data: Data): void;
  data: Data;
}

/** The platform's own small windows. The shell doesn't see them among its windows. */
export class ToolWindows {
  readonly #surroundings: ToolSurroundings;
  readonly #files = new Map<string, Buffer>();

  constructor(surroundings: ToolSurroundings) {
    this.#surroundings = surroundings;
  }

  serve(address: string): Served {
    const body = this.#files.get(address);
    return body ? serveBytes(address, body) : NOT_FOUND;
  }

  /** The tool sends `fit` with the height that it needs, and its result as `answer`. None when the window is closed. */
  open<Data, Answer>(tool: Tool<Data>): { window: ChromiumWindow; answer: Promise<Answer | undefined> } {
    const folder = `${TOOL_ORIGIN}/${randomUUID()}/`;
    const document = Buffer.from(`<!doctype html><meta charset="utf-8"><style>${tool.style}</style><body>`);
    const files = Object.entries({ ...tool.files, 'index.html': document });
    for (const [name, body] of files) this.#files.set(folder + name, body);

    const messages = new MessageRouter();
    const bridgeSource = `addEventListener('DOMContentLoaded', () => (${tool.draw})(bridgeHost, ${JSON.stringify(tool.data)}))`;
    const surroundings = { ...this.#surroundings, origin: TOOL_ORIGIN, messages, bridgeSource, parent: tool.parent };
    const window = new ChromiumWindow(tool, surroundings);
    tool.parent?.yieldTo(window);
    window.contents.on('willNavigate', (navigation) => navigation.cancel());
    window.once('firstPaint', () => window.show());
    window.contents.load(`${folder}index.html`).catch(() => {});

    let answer: Answer | undefined;
    messages.on('fit', (_, height) => window.fitContents(Number(height)));
    messages.on('answer', (_, value) => {
      answer = value as Answer;
      window.destroy();
    });
    const closed = new Promise<void>((resolve) => window.once('closed', resolve));
    return {
      window,
      answer: closed.then(() => {
        for (const [name] of files) this.#files.delete(folder + name);
        return answer;
      }),
    };
  }
}
