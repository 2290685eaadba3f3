/*
 * Answers POST requests as small MCP servers, each showing one case that a probe can meet: tools,
 * no tools, a lock or a slow answer. No session is kept; the server's name and the message's
 * method decide the answer.
 */
import { setTimeout as sleep } from 'node:timers/promises';
import type { Api, OpenCall } from '../../http/api';

export const DEMO_ROOT = 'demo-mcp/';

/**
 * Three times the probe's limit of 1000 ms, so that probing `slow` ends in 'timeout'.
 */
const SLOW_MS = 3000;

/**
 * The sentence has 81 characters with its last space; eight of them make 648, enough to cut to
 * exactly 600.
 */
const LONG_DESCRIPTION = 'Looks for a word in the notes of every trail and answers the lines that hold it. '
  .repeat(8)
  .slice(0, 600);

const TOOLS = [
  { name: 'list_notes', description: 'Lists the notes of a trail.' },
  { name: 'read_note', description: 'Reads one note.' },
  { name: 'search_notes', description: LONG_DESCRIPTION },
].map((tool) => ({ ...tool, inputSchema: { type: 'object' } }));

interface DemoServer {
  hasTools: boolean;
  delayMs?: number;
  /** Wants an Authorization header, of any content. */
  isLocked?: boolean;
}

const SERVERS: Partial<Record<string, DemoServer>> = {
  notes: { hasTools: true },
  locked: { hasTools: true, isLocked: true },
  empty: { hasTools: false },
  slow: { hasTools: true, delayMs: SLOW_MS },
};

/** Small MCP servers for a connector to reach, since the service calls no others. */
export function demoServerRoutes(api: Api): void {
  api.site.post(`${DEMO_ROOT}:name`, async (call) => {
    const { http, body } = call;
    const server = SERVERS[call.param('name')];
    if (!server) return http.json({}, 404);
    if (server.isLocked && !http.req.header('authorization')) return http.json({}, 401);
    // With `ref: false` a waiting answer doesn't keep the process alive when it is about to end.
    if (server.delayMs) await sleep(server.delayMs, undefined, { ref: false });
    const result = resultOf(call, server);
    // Without a result, as for `notifications/initialized`, the answer is a 202 with no body,
    // which the probe reads as an empty result.
    return result ? { jsonrpc: '2.0', id: body.all.id, result } : http.body(null, 202);
  });
}

function resultOf({ body, param }: OpenCall, { hasTools }: DemoServer) {
  if (body.all.method === 'tools/list' && hasTools) return { tools: TOOLS };
  if (body.all.method !== 'initialize') return undefined;
  return {
    protocolVersion: '2025-06-18',
    capabilities: hasTools ? { tools: {} } : {},
    serverInfo: { name: `demo-${param('name')}`, version: '1.0.0' },
  };
}
