// A change made elsewhere shows in a page that knows nothing of it as a refusal. Every page then loads again.
import { bus } from '../app/bus';
import { countActs } from '../controls/usePage';

declare module '../app/bus' {
  interface BusEvents {
    /**
     * What the window shows of the service may have changed or gone. Whoever shows it loads it again, and leaves in view
     * what is there and what the user has typed. View models do so by `renew`, and a `PagedList` by itself.
     */
    'vz:outdated': undefined;
  }
}

/** They concern the login, a slow or busy service, or a file that is too large. */
const OTHER_REFUSALS = [401, 408, 413, 429];

let toldAfter = -1;

/**
 * For whoever finds that something which a page still offers has gone. `askedAfter` is what `countActs` said before the
 * request. Only an act of the user's since the last time makes it count: a page that loads again may send the same
 * hopeless request each time.
 */
export function tellOutdated(askedAfter: number): void {
  if (askedAfter <= toldAfter) return;
  toldAfter = countActs();
  bus.emit('vz:outdated');
}

/** Looks at the answer to a request of the service. One without a record of the error comes from no feature of it. */
export function noticeRefusal(method: string | undefined, { status, headers }: Response, askedAfter: number): void {
  const isRefused = status >= 400 && status < 500 && !OTHER_REFUSALS.includes(status);
  const isChange = method !== undefined && method !== 'GET';
  if (isChange && isRefused && headers.get('content-type')?.includes('json')) tellOutdated(askedAfter);
}
