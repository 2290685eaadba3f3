/*
 * Sends the page's sign-on requests from the shell and hands back status and body. A request is
 * validated first, then exchanged under a single deadline. An error status such as 401 is returned
 * as an ordinary reply, whereas a refused request, a redirect, an oversized body or a timeout
 * rejects.
 */
import { IPC_OIDC_HTTP_REQUEST } from '@shared/channels';
import type { OidcHttpProxyResponse } from '@shared/desktopRecords';
import { readCappedResponseText } from '../cappedResponse';
import { rejectWith } from '../pageChannels';
import type { Shell } from '../shell';
import { type ProxiedRequest, validateOidcHttpRequest } from './httpRules';

const OIDC_HTTP_MAX_RESPONSE_BYTES = 2 * 1024 * 1024;
const OIDC_HTTP_TIMEOUT_MS = 10_000;

/**
 * Empty text gives no body key at all, and text that isn't JSON is returned as it is.
 */
function parseBody(text: string): { body?: unknown } {
  if (text === '') return {};
  try {
    return { body: JSON.parse(text) };
  } catch {
    return { body: text };
  }
}

async function exchange({ url, method, body, token }: ProxiedRequest, signal: AbortSignal) {
  const headers = new Headers({ Accept: 'application/json' });
  if (method === 'POST') headers.set('Content-Type', 'application/json');
  if (token) headers.set('token', token);
  // A POST without a body sends {}, and a GET sends none because fetch throws on a GET with a
  // body.
  const json = method === 'POST' ? JSON.stringify(body ?? {}) : undefined;

  // A redirect would carry the token to an address that nobody checked.
  const response = await fetch(url, { method, headers, body: json, redirect: 'error', signal });
  const text = await readCappedResponseText(response, OIDC_HTTP_MAX_RESPONSE_BYTES).catch(
    rejectWith('OIDC response could not be read'),
  );
  if (text === undefined) throw new Error('OIDC response too large');
  return { ok: response.ok, status: response.status, ...parseBody(text) };
}

/** The service's sign-on endpoints don't accept the packaged page's origin, so the shell calls them for it. */
export function setUpOidcHttpProxy({ channels, config }: Shell): void {
  channels.handle(
    IPC_OIDC_HTTP_REQUEST,
    async (_window, request): Promise<OidcHttpProxyResponse> => {
      const checked = validateOidcHttpRequest(request, config.oidcApiOrigin);
      if (!checked.ok) throw new Error(checked.error);

      const deadline = new AbortController();
      // The timer runs until the body has been read, not just until the headers arrive.
      const timer = setTimeout(() => deadline.abort(), OIDC_HTTP_TIMEOUT_MS);
      try {
        return { __zunoOidcHttpResponse: true, ...(await exchange(checked.value, deadline.signal)) };
      } catch (error) {
        // An abort while reading surfaces as a general read error, so the signal, not the error,
        // tells a timeout.
        throw deadline.signal.aborted ? new Error('OIDC request timed out') : error;
      } finally {
        clearTimeout(timer);
      }
    },
    rejectWith('Untrusted OIDC sender'),
  );
}
