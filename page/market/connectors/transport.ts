import type { JsonObject } from '@/imClient/frames';

/** How a connector's server is reached, in the order in which the ways are offered. */
export const TRANSPORTS = ['stdio', 'streamable-http', 'sse'] as const;
export type Transport = (typeof TRANSPORTS)[number];

/** Whether the server has an address, rather than a command that starts it. */
export function isRemote(transport: Transport): boolean {
  return transport !== 'stdio';
}

const KNOWN_NAMES = new Map<string, Transport>([
  ['stdio', 'stdio'],
  ['sse', 'sse'],
  ['http', 'streamable-http'],
  ['streamable-http', 'streamable-http'],
  ['streamablehttp', 'streamable-http'],
]);

/** What a server's entry says of its transport under any of the usual names; else what its address or command shows. */
export function inferTransport(server: Readonly<JsonObject>): Transport | undefined {
  const named = [server.transport, server.type, server.protocol_type].find((value) => typeof value === 'string') ?? '';
  const known = KNOWN_NAMES.get(named.toLowerCase().replaceAll('_', '-'));
  if (known) return known;
  if (isFilled(server.url)) return 'streamable-http';
  return isFilled(server.command) ? 'stdio' : undefined;
}

const isFilled = (value: unknown): boolean => typeof value === 'string' && value.trim() !== '';
