import type { TestService, TestSession } from '@service/testing/testService';
import { vi } from 'vitest';
import { WebSocket } from 'ws';
import { connectApp, signInApp } from './testApp';

/** Points the page at the local service and signs it in as one of the sample users. It does not start it. */
export async function signInAgainst(service: TestService, uid: string, spaceId?: string): Promise<TestSession> {
  const session = { ...(await service.signIn(uid)), spaceId };
  // Not every supported Node has a socket of its own.
  vi.stubGlobal('WebSocket', WebSocket);
  connectApp(service.apiUrl);
  signInApp(session);
  return session;
}
