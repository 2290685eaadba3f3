import { act, render } from '@testing-library/react';
import { StrictMode } from 'react';
import { vi } from 'vitest';
import { ZERuv } from '@/framework/app/ZERuv';
import { connectApp, reloadApp, signInApp } from '@/framework/testing/testApp';
import { recordNavigations } from '@/framework/testing/testWindow';
import { AppLayout } from '../AppLayout';
import { joinScreens, sessionWork } from '../lateScreens';

export const ORIGIN = 'https://chat.test';

export const ACME = { space_id: 'acme', space_name: 'Acme', member_count: 5, max_users: 0 };

export const refusal =
  (status: number, body: unknown = {}) =>
  () =>
    Response.json(body, { status });

export const noReply = () => Promise.reject(new TypeError('Failed to fetch'));

/** Stands in for the service: a body, or a function that gives the reply, under the start of each path. Notes the requests. */
export function answerWith(answers: Record<string, unknown>) {
  const requests: { path: string; token: string | null; body: unknown }[] = [];
  vi.stubGlobal('fetch', async (address: string, { headers, body }: RequestInit) => {
    const path = address.replace(`${ORIGIN}/v1/`, '');
    requests.push({ path, token: new Headers(headers).get('token'), body: body && JSON.parse(String(body)) });
    const [, answer = refusal(404)] = Object.entries(answers).find(([start]) => path.startsWith(start)) ?? [];
    const reply = typeof answer === 'function' ? await answer() : answer;
    return reply instanceof Response ? reply : Response.json(reply);
  });
  return requests;
}

/** A new page at the path, with a login page that is only a heading. Answers where it then tries to go. */
export function openPage(path: string): string[] {
  reloadApp(ORIGIN + path);
  connectApp(`${ORIGIN}/v1/`);
  ZERuv.route.register('/login', () => <h1>Login form</h1>);
  return recordNavigations();
}

export function signInAnn(spaceId?: string): void {
  signInApp({ uid: 'ann', token: 'token-of-ann', spaceId });
}

/** Another window's session, as local storage holds it. */
export function storeSession(sid: string, uid: string, token = `token-of-${uid}`): void {
  for (const [field, value] of Object.entries({ token, uid, name: uid.toUpperCase() })) {
    localStorage.setItem(field + sid, value);
  }
}

export async function showGate(): Promise<void> {
  await Promise.all([joinScreens.load(), sessionWork.load()]);
  await act(async () => {
    render(<AppLayout />, { wrapper: StrictMode });
  });
}

/** What the login page does once the password is accepted. */
export function finishSignIn(): Promise<void> {
  return act(async () => {
    signInAnn();
    ZERuv.endpoints.callOnLogin();
  });
}
