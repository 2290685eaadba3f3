import { readCappedResponseText } from '../cappedResponse';
import { buildUpdaterCheckUrl, isLocalhostHttpUrl, isNewerVersion } from './updateCore';
import { parseUpdaterCheckResult, type UpdateInfo } from './updatePayload';
import type { UpdaterHost } from './updaterHost';

const CHECK_TIMEOUT_MS = 30_000;
/** The body is not timed, so an endless one would fill the memory. */
const MAX_REPLY_BYTES = 2 * 1024 * 1024;

/** Asks the updater service. Resolves to an update that is newer than the running version, or to nothing. */
export async function requestUpdateInfo(
  updaterApiUrl: string,
  { system, version, log }: UpdaterHost,
): Promise<UpdateInfo | undefined> {
  const url = buildUpdaterCheckUrl({ updaterApiUrl, version, platform: system });
  log.info(`[updater] checking ${url}`);

  const response = await fetchReplyHead(url);
  if (response.status === 204) return undefined;
  if (!response.ok) {
    await response.body?.cancel();
    throw new Error(`Updater check failed with status ${response.status}`);
  }

  const reply = await readCappedResponseText(response, MAX_REPLY_BYTES);
  if (reply === undefined) throw new Error('Updater response is too large');

  const base = new URL(updaterApiUrl);
  const update = parseUpdaterCheckResult(JSON.parse(reply), {
    allowInsecureHttp: isLocalhostHttpUrl(base),
    expectedDownloadOrigin: base.origin,
    platform: system,
  });
  if (!update || isNewerVersion(update.version, version)) return update;
  log.info(`[updater] ignoring non-newer version ${update.version}; current=${version}`);
  return undefined;
}

/** Only the wait for the head is timed: a slow body may take as long as it needs. */
async function fetchReplyHead(url: string): Promise<Response> {
  const request = new AbortController();
  const timer = setTimeout(() => request.abort(), CHECK_TIMEOUT_MS);
  try {
    return await fetch(url, {
      headers: { Accept: 'application/json' },
      credentials: 'omit',
      redirect: 'error',
      signal: request.signal,
    });
  } finally {
    clearTimeout(timer);
  }
}
