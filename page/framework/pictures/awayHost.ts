import { readBounded, StatusError } from '../rest/readBounded';

/** Why something didn't load. It is unclear where a host answers, but doesn't tell what. */
export type Absence = 'away' | 'unclear' | 'broken';

/** What a proxy says while the host behind it restarts, and a host that was asked for too much at once. */
const HOST_IS_AWAY = [429, 502, 503, 504];

export const tellsOfAwayHost = ({ status }: { status: number }) => HOST_IS_AWAY.includes(status);

/** For an element, which doesn't say why it failed. */
export function whyNotLoaded(address: string): Promise<Absence> {
  return readBounded(address, Number.POSITIVE_INFINITY, { method: 'HEAD', cache: 'no-store' }).then(
    () => 'unclear',
    (failure) => whyFailed(failure, address),
  );
}

/** For a download. */
export async function whyFailed(failure: unknown, address: string): Promise<Absence> {
  if (failure instanceof StatusError && tellsOfAwayHost(failure)) return 'away';
  if (!(failure instanceof TypeError)) return 'broken';
  return (await isAnswered(address)) ? 'unclear' : 'away';
}

/** Whether there is a host at all, be it one that tells scripts nothing. */
export async function isAnswered(address: string, signal?: AbortSignal): Promise<boolean> {
  // On a secure page, an element asks in the secure way, unless the host is this machine.
  const ways = new Set([address, address.replace(/^http:/, location.protocol)]);
  const init: RequestInit = { method: 'HEAD', mode: 'no-cors', cache: 'no-store', signal: signal ?? null };
  return Promise.any([...ways].map((way) => fetch(way, init))).then(
    () => true,
    () => false,
  );
}
