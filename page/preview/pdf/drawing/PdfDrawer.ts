import { TooLargeError } from '@/framework/rest/readBounded';

export type Opening = { url: string; viewer: string; options: object };

/** Pages count from 0. */
export type Question =
  /** `scale` is in pixels of the screen. */
  | { ask: 'picture'; page: number; scale: number }
  /** Whether the window has room for the texts and notes that lie over the picture. */
  | { ask: 'layers'; page: number }
  | { ask: 'outline' };

export type Report = 'loading' | { answer: unknown } | { failure: 'large' | 'broken' };

interface Job {
  question: Question;
  canWait: boolean;
  signal: AbortSignal;
  resolve(answer: unknown): void;
  reject(reason: unknown): void;
}

/** An honest plan takes a few seconds, and several times that on a busy machine. */
const LONGEST_MS = 30_000;
/** Longer than between two signs that the file is still loading, which then goes on. */
const LONGEST_STOP_MS = 3000;

const startWorker = () => new Worker(new URL('./drawingWorker.ts', import.meta.url), { type: 'module' });

/**
 * Reads and draws a PDF beside the page, one thing after the other. A few letters can ask for years of drawing: then the
 * worker is ended, and another goes on with the next page.
 */
export class PdfDrawer {
  #isOpen = false;
  #worker: Worker | undefined;
  #queue: Job[] = [];
  #current: Job | undefined;
  #timer: ReturnType<typeof setTimeout> | undefined;
  readonly #tooLarge = new Set<string>();
  readonly #opening: Opening;
  readonly #start: () => Worker;

  constructor(opening: Opening, start = startWorker) {
    this.#opening = opening;
    this.#start = start;
  }

  /** Loads the file, ahead of the first question. */
  open(): void {
    this.#isOpen = true;
    this.#worker ??= this.#startWorker();
    this.#next();
  }

  #startWorker(): Worker {
    const worker = this.#start();
    worker.onmessage = ({ data }: MessageEvent<Report>) => {
      if (data === 'loading') this.#current && this.#limit(LONGEST_MS);
      else if ('answer' in data) this.#finish((job) => job.resolve(data.answer));
      else this.#fail(data.failure === 'large');
    };
    worker.onerror = (event) => {
      event.preventDefault();
      this.#fail(false);
    };
    worker.postMessage(this.#opening);
    return worker;
  }

  /** What `canWait` lets all else go first. */
  ask<Answer>(question: Question, signal: AbortSignal, canWait = false): Promise<Answer> {
    return new Promise<unknown>((resolve, reject) => {
      const job = { question, canWait, signal, resolve, reject };
      this.#queue.push(job);
      signal.addEventListener('abort', () => this.#drop(job));
      this.#next();
    }) as Promise<Answer>;
  }

  close(): void {
    this.#isOpen = false;
    this.#queue = [];
    this.#current = undefined;
    this.#endWorker();
  }

  #next(): void {
    if (this.#current || !this.#isOpen) return;
    const job = this.#queue.find(({ canWait }) => !canWait) ?? this.#queue[0];
    if (!job) return;
    this.#queue = this.#queue.filter((other) => other !== job);
    this.#current = job;
    if (this.#isTooLarge(job.question)) {
      this.#finish(() => job.reject(new TooLargeError()));
    } else {
      this.#worker ??= this.#startWorker();
      this.#worker.postMessage(job.question);
      this.#limit(LONGEST_MS);
    }
  }

  #drop(job: Job): void {
    this.#queue = this.#queue.filter((other) => other !== job);
    if (job !== this.#current) return;
    this.#worker?.postMessage('stop');
    this.#limit(LONGEST_STOP_MS);
  }

  #limit(longest: number): void {
    clearTimeout(this.#timer);
    this.#timer = setTimeout(() => this.#fail(true), longest);
  }

  /** What can't be drawn is known by its picture, and not read for its texts either. */
  #isTooLarge(question: Question): boolean {
    if (question.ask === 'outline') return false;
    return this.#tooLarge.has(`picture ${question.page}`) || this.#tooLarge.has(`${question.ask} ${question.page}`);
  }

  /** All that the worker holds goes with it. Another may find the file again. */
  #fail(isTooLarge: boolean): void {
    this.#endWorker();
    this.#finish(({ question, signal, reject }) => {
      if (isTooLarge && !signal.aborted && 'page' in question) this.#tooLarge.add(`${question.ask} ${question.page}`);
      reject(isTooLarge ? new TooLargeError() : new Error());
    });
  }

  #finish(end: (job: Job) => void): void {
    clearTimeout(this.#timer);
    const job = this.#current;
    this.#current = undefined;
    if (job) end(job);
    this.#next();
  }

  #endWorker(): void {
    clearTimeout(this.#timer);
    this.#worker?.terminate();
    this.#worker = undefined;
  }
}
