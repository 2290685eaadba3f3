// Server-sent events, cut out of a body while it arrives.

export interface EventBlock {
  /** The empty text when the block names no event. */
  name: string;
  /** Several data lines are joined by line ends. */
  data: string;
}

/**
 * Calls `onBlock` for each event that carries data, in order, before it reads on. When that or the reading fails, the
 * body is cancelled and the failure comes through.
 */
export async function readEventBlocks(
  body: ReadableStream<Uint8Array>,
  onBlock: (block: EventBlock) => void,
): Promise<void> {
  const splitter = new EventSplitter(onBlock);
  const decoder = new TextDecoder();
  const reader = body.getReader();
  try {
    for (let chunk = await reader.read(); !chunk.done; chunk = await reader.read()) {
      splitter.push(decoder.decode(chunk.value, { stream: true }));
    }
    splitter.end(decoder.decode());
  } catch (failure) {
    await reader.cancel().catch(() => undefined);
    throw failure;
  } finally {
    reader.releaseLock();
  }
}

/** Lines end with "\n", "\r\n" or "\r", also where a chunk cuts them; an empty line ends an event. */
class EventSplitter {
  readonly #onBlock: (block: EventBlock) => void;
  /** The pieces of the line that is still arriving. */
  #line: string[] = [];
  /** The last chunk ended in "\r", whose "\n" may be the next one's first character. */
  #afterReturn = false;
  #name = '';
  #data: string[] = [];

  constructor(onBlock: (block: EventBlock) => void) {
    this.#onBlock = onBlock;
  }

  push(text: string): void {
    if (text === '') return;
    const fresh = this.#afterReturn && text.startsWith('\n') ? text.slice(1) : text;
    this.#afterReturn = text.endsWith('\r');
    const lines = fresh.split(/\r\n|\r|\n/);
    const rest = lines.pop() ?? '';
    for (const line of lines) {
      this.#takeLine(this.#line.join('') + line);
      this.#line = [];
    }
    if (rest) this.#line.push(rest);
  }

  /** The last event counts even without its empty line. */
  end(text = ''): void {
    this.push(text);
    this.#takeLine(this.#line.join(''));
    this.#line = [];
    this.#takeLine('');
  }

  #takeLine(line: string): void {
    if (line.startsWith('event:')) this.#name = line.slice('event:'.length).trim();
    else if (line.startsWith('data:')) this.#data.push(line.slice('data:'.length).trim());
    else if (line === '') this.#endBlock();
  }

  #endBlock(): void {
    const block = { name: this.#name, data: this.#data.join('\n') };
    const hasData = this.#data.length > 0;
    this.#name = '';
    this.#data = [];
    if (hasData) this.#onBlock(block);
  }
}
