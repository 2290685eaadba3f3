import { isJsonObject, type JsonObject } from '@/imClient/frames';
import type { Call } from '../../http/api';
import { DEMO_ROOT } from './demoServers';

const TIMEOUT_MS = 1000;

const CLIENT = {
  protocolVersion: '2025-06-18',
  capabilities: {},
  clientInfo: { name: 'zuno-market', version: '1.0.0' },
};

type FailureCode = 'init_failed' | 'no_tools_capability' | 'timeout';

const failure = (code: FailureCode) => ({ is_ok: false, tools: [], error: { code, message: `Probe failed: ${code}` } });

/** Asks the MCP server that the body names for its tools. A server that doesn't answer properly is no failed call. */
export async function probe(call: Call) {
  const address = demoServerAt(call);
  if (!address) return failure('init_failed');
  const signal = AbortSignal.timeout(TIMEOUT_MS);
  const typed = call.body.has('headers') ? call.body.record('headers') : {};
  const headers = { ...(typed as Record<string, string>), 'content-type': 'application/json' };

  async function send(message: JsonObject): Promise<JsonObject> {
    const request = { method: 'POST', headers, body: JSON.stringify({ jsonrpc: '2.0', ...message }), signal };
    const response = await fetch(address, { ...request, redirect: 'error' });
    if (!response.ok) throw new Error(`answered ${response.status}`);
    const answer = response.status === 202 ? {} : await response.json();
    return isJsonObject(answer?.result) ? answer.result : {};
  }

  try {
    const { capabilities, serverInfo } = await send({ id: 1, method: 'initialize', params: CLIENT });
    await send({ method: 'notifications/initialized' });
    if (!isJsonObject(capabilities) || !capabilities.tools) return failure('no_tools_capability');
    const { tools = [] } = await send({ id: 2, method: 'tools/list' });
    return { is_ok: true, tools, server_info: serverInfo };
  } catch {
    return failure(signal.aborted ? 'timeout' : 'init_failed');
  }
}

/**
 * The address is a stranger's, and this process can reach what that stranger can't: so it calls only its own demo
 * servers, and by the socket that it answers on, since the caller's Host header could name any machine.
 */
function demoServerAt({ body, origin, http }: Call): string {
  const wanted = body.optionalText('url') ?? '';
  const url = URL.canParse(wanted) ? new URL(wanted) : undefined;
  if (url?.origin !== origin || !url.pathname.startsWith(`/${DEMO_ROOT}`)) return '';
  const { localAddress = '', localPort } = http.env.incoming.socket;
  return `http://${localAddress.includes(':') ? `[${localAddress}]` : localAddress}:${localPort}${url.pathname}`;
}
