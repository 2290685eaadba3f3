/*
 * Replaces `fetch` and the `open` and `send` of `XMLHttpRequest`, so that same-origin requests are
 * noted as they leave and judged when they end. Both wrappers share one `watch`, which works out
 * an event from the body before sending and turns to the path rules only once the status is known.
 * An event needs a 2xx status, but `maybeTrackLaunch` is called whatever the status is. The
 * originals are kept and put back on removal.
 */
import { isCanceled } from '../../rest/normalizeApiError';
import { BATCH_PATH } from '../eventQueue';
import { guarded } from '../guarded';
import { BODY_RULES, buildBodyIndex, computeBodyEvent } from '../rules/bodyRules';
import { buildFetchIndex, FETCH_RULES, matchFetchEvent } from '../rules/fetchRules';
import { rawPathname } from '../rules/pathPattern';
import type { Tracker } from './tracker';

/** Notes a request before it is sent and gives the operation that reports its end; none for what isn't watched. */
type Watch = (method: string, url: string, body: unknown) => ((status: number) => void) | undefined;

/** Turns successful requests into events. Callers see the same responses and failures as without it. */
export function installHttpWrap(tracker: Tracker): () => void {
  const fetchIndex = buildFetchIndex(FETCH_RULES);
  const bodyIndex = buildBodyIndex(BODY_RULES);

  const watch: Watch = (method, url, body) => {
    if (!url || url.includes(BATCH_PATH) || !isFirstParty(url)) return undefined;
    const bodyEvent = tracker.isEnabled() ? computeBodyEvent(bodyIndex, method, url, body) : undefined;
    return (status) =>
      guarded(() => {
        tracker.maybeTrackLaunch();
        if (status < 200 || status > 299) return;
        const event = bodyEvent ?? matchFetchEvent(fetchIndex, method, rawPathname(url));
        if (event) tracker.track(event);
      });
  };

  const removals = [wrapFetch(watch), wrapXhr(watch)];
  return () => {
    for (const remove of removals) remove();
  };
}

function wrapFetch(watch: Watch): () => void {
  const pageFetch = globalThis.fetch;
  globalThis.fetch = (input, init) => {
    const request = input instanceof Request ? input : undefined;
    // `init` wins over the `Request`, as it does in `fetch` itself. If `watch` throws, `report` is
    // undefined and the request goes out unwatched.
    const report = guarded(() =>
      watch(init?.method ?? request?.method ?? 'GET', request?.url ?? String(input), init?.body),
    );
    const response = pageFetch(input, init);
    if (!report) return response;
    return response.then(
      (reply) => {
        report(reply.status);
        return reply;
      },
      (error: unknown) => {
        // Status 0 stands for a request that failed without a response: it reaches
        // `maybeTrackLaunch` but gives no event. A cancelled request isn't reported.
        if (!isCanceled(error)) report(0);
        throw error;
      },
    );
  };
  return () => {
    globalThis.fetch = pageFetch;
  };
}

function wrapXhr(watch: Watch): () => void {
  const { prototype } = XMLHttpRequest;
  const { open, send } = prototype;
  const opened = new WeakMap<XMLHttpRequest, { method: string; url: string }>();

  prototype.open = function (this: XMLHttpRequest, method: string, url: string | URL, ...rest: unknown[]) {
    opened.set(this, { method, url: String(url) });
    Reflect.apply(open, this, [method, url, ...rest]);
  };
  prototype.send = function (this: XMLHttpRequest, body) {
    const request = opened.get(this);
    const report = request && guarded(() => watch(request.method, request.url, body));
    if (!report) return send.call(this, body);

    const listeners = new AbortController();
    const onEnd = () => {
      listeners.abort();
      report(this.status);
    };
    // `abort` fires before `loadend`, so removing both listeners here keeps an aborted request
    // from being reported.
    this.addEventListener('abort', () => listeners.abort(), { signal: listeners.signal });
    this.addEventListener('loadend', onEnd, { signal: listeners.signal });
    try {
      send.call(this, body);
    } catch (error) {
      listeners.abort();
      throw error;
    }
  };
  return () => Object.assign(prototype, { open, send });
}

function isFirstParty(url: string): boolean {
  // Relative URLs resolve against the page. Opaque origins are all written as "null" and would
  // compare as equal, so a page with such an origin has no first party.
  return location.origin !== 'null' && URL.parse(url, location.href)?.origin === location.origin;
}
