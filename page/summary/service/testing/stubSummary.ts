import { vi } from 'vitest';
import { ZERuv } from '@/framework/app/ZERuv';
import { connectApp, signInApp } from '@/framework/testing/testApp';

export const SUMMARY_HOST = 'https://zuno.example';

interface SeenRequest {
  method: string;
  /** Below the service's own path, with its query. */
  path: string;
  headers: Headers;
  body: unknown;
}

export const envelope = (data: unknown, code = 0, message = 'ok') => Response.json({ code, message, data });

/** Signs Ann in and answers what the page asks of the summary service. Clean up with `resetApp`. */
export function stubSummary(answer: (request: SeenRequest) => Response | Promise<Response>): SeenRequest[] {
  const requests: SeenRequest[] = [];
  connectApp(`${SUMMARY_HOST}/v1/`);
  signInApp({ uid: 'ann', token: 'token-1', spaceId: 'acme' });
  vi.stubGlobal('fetch', async (url: string, { method = 'GET', headers, body, signal }: RequestInit) => {
    signal?.throwIfAborted();
    const request: SeenRequest = {
      method,
      path: url.replace(`${SUMMARY_HOST}/summary/api/v1/`, ''),
      headers: new Headers(headers),
      body: typeof body === 'string' ? JSON.parse(body) : body,
    };
    requests.push(request);
    return answer(request);
  });
  ZERuv.apiClient.logoutCallback = vi.fn();
  return requests;
}

/** A body that arrives in these pieces. */
export function streamed(...pieces: (string | Uint8Array)[]): Response {
  const encoder = new TextEncoder();
  const body = new ReadableStream<Uint8Array>({
    start(controller) {
      for (const piece of pieces) controller.enqueue(typeof piece === 'string' ? encoder.encode(piece) : piece);
      controller.close();
    },
  });
  return new Response(body, { headers: { 'Content-Type': 'text/event-stream' } });
}
