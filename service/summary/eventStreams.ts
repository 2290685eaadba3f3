import { internalFailure, Refusal } from '../domain/Refusal';
import { languageOf, type OpenCall } from '../http/api';
import type { Service } from '../service';
import { table } from '../store/table';
import { refusalBody } from './envelope';
import { settingsOf } from './settings';

/** Which text a stream follows: somebody's own report in a task, or without a uid the text of the whole task. */
export interface Subject {
  taskId: number;
  uid: string;
}

export interface EventStream {
  subject?: Subject;
  /** Does nothing once the stream has ended. */
  send(event: string, data: object): void;
  end(): void;
  /** Aborted when the stream has ended, whoever ended it. */
  ended: AbortSignal;
}

const SILENCE_MS = 15_000;

const openStreams = table<EventStream>('summaryStreams', { saved: false });

/**
 * Answers with a stream of events. `write` fills it, at once or by and by, and ends it. What it throws becomes the
 * last event, "error".
 */
export function streamEvents(
  { service, http }: Pick<OpenCall, 'service' | 'http'>,
  write: (stream: EventStream) => void | Promise<void>,
  subject?: Subject,
): Response {
  const encoder = new TextEncoder();
  const ended = new AbortController();
  const settings = settingsOf(service);
  let eventsLeft = settings.cutStreamAfter ?? Number.POSITIVE_INFINITY;
  settings.cutStreamAfter = undefined;
  let isRead = true;

  async function fill(stream: EventStream): Promise<void> {
    try {
      await write(stream);
    } catch (error) {
      if (ended.signal.aborted) return;
      if (!(error instanceof Refusal)) service.log(`A stream failed: ${error}`);
      const refused = error instanceof Refusal ? error : internalFailure();
      stream.send('error', { ...refusalBody(refused, languageOf(http)), transient: false });
      stream.end();
    }
  }

  const body = new ReadableStream<Uint8Array>({
    start(controller) {
      const put = (text: string) => controller.enqueue(encoder.encode(text));
      const silence = setInterval(() => put(': still here\n\n'), SILENCE_MS);
      const key = crypto.randomUUID();
      const stream: EventStream = {
        subject,
        ended: ended.signal,
        send(event, data) {
          if (ended.signal.aborted) return;
          put(`event: ${event}\ndata: ${JSON.stringify(data)}\n\n`);
          if (--eventsLeft <= 0) stream.end();
        },
        end: () => ended.abort(),
      };
      openStreams(service).set(key, stream);
      ended.signal.addEventListener('abort', () => {
        clearInterval(silence);
        openStreams(service).delete(key);
        if (isRead) controller.close();
      });
      void fill(stream);
    },
    cancel() {
      isRead = false;
      ended.abort();
    },
  });
  const headers = { 'content-type': 'text/event-stream; charset=utf-8', 'cache-control': 'no-cache' };
  return new Response(body, { headers });
}

export function streamsOpen(service: Service): EventStream[] {
  return [...openStreams(service).values()];
}

/** Sends an event to all who follow that text. */
export function tell(service: Service, { taskId, uid }: Subject, event: string, data: object = {}): void {
  for (const stream of streamsOpen(service)) {
    if (stream.subject?.taskId === taskId && stream.subject.uid === uid) stream.send(event, data);
  }
}

/** Ends the streams of a task, or only those of one of its texts, with a last event. */
export function endStreams(
  service: Service,
  taskId: number,
  event: 'done' | 'error',
  data: object,
  uid?: string,
): void {
  for (const stream of streamsOpen(service)) {
    if (stream.subject?.taskId !== taskId || (uid !== undefined && stream.subject.uid !== uid)) continue;
    stream.send(event, data);
    stream.end();
  }
}
