import type { SummaryStreamEvent } from '../../service/streams';

/** A text that arrives in events, told on at most once a frame: each telling has it parsed and drawn again. */
export class StreamedText {
  readonly #onChange: (text: string) => void;
  #text = '';
  #frame?: number;

  constructor(onChange: (text: string) => void) {
    this.#onChange = onChange;
  }

  get text(): string {
    return this.#text;
  }

  take(event: SummaryStreamEvent): void {
    const text = nextText(this.#text, event);
    if (text === this.#text) return;
    this.#text = text;
    this.#frame ??= requestAnimationFrame(() => {
      this.#frame = undefined;
      this.#onChange(this.#text);
    });
  }

  /** What wasn't told yet never will be. */
  stop(): void {
    if (this.#frame !== undefined) cancelAnimationFrame(this.#frame);
    this.#frame = undefined;
  }
}

function nextText(text: string, { type, content, delta }: SummaryStreamEvent): string {
  if (type === 'start') return '';
  if (type === 'snapshot') return content ?? '';
  return type === 'delta' ? content || text + (delta ?? '') : text;
}
