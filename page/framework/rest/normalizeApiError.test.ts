// @vitest-environment node
import { expect, it } from 'vitest';
import { t } from '../text/i18n';
import { HttpError } from './http';
import { ApiFailure, extractErrorMsg, isCanceled, normalizeApiError } from './normalizeApiError';

const envelope = (code: string, message?: string) => ({ error: { code, message } });

// A blank message counts as none, so the forbidden row falls back to the text for its code. With
// status 404 an envelope gives `unknown` but a bare `{}` gives `notFound`, because only a body
// without an envelope has a text for 404. The string `'429'` in a body is read as a number and
// beats the reply's 400.
it.each([
  [503, envelope('err.x', 'stack trace'), 'unknown', undefined],
  [400, envelope('err.shared.internal', 'stack trace'), 'unknown', undefined],
  [400, envelope('err.shared.auth.token_invalid', 'bad token'), 'sessionExpired', 'bad token'],
  [400, envelope('err.shared.auth.forbidden', ' '), 'forbidden', undefined],
  [400, envelope('err.shared.rate.limited'), 'rateLimited', undefined],
  [404, envelope('err.x'), 'unknown', undefined],
  [404, {}, 'notFound', undefined],
  [400, { status: '429' }, 'rateLimited', undefined],
  [500, { msg: 'stack trace' }, 'unknown', undefined],
  [502, '<html>gateway timeout</html>', 'unknown', undefined],
] as const)('status %i with %j shows the text "%s"', (httpStatus, data, key, backendMessage) => {
  const error = normalizeApiError({ data, httpStatus });
  expect([error.message, error.backendMessage]).toEqual([t(`base.api.error.${key}`), backendMessage]);
});

it("shows the service's own message below 500, and takes the body's status", () => {
  const data = { error: { code: 'err.full', http_status: '409', message: 'Space is full', details: { max: 5 } } };
  expect(normalizeApiError({ data, httpStatus: 400 })).toMatchObject({
    message: 'Space is full',
    code: 'err.full',
    httpStatus: 409,
    details: { max: 5 },
  });
  // Without an envelope the service's words win even at 401; an envelope would show
  // `sessionExpired` and keep them in `backendMessage` only.
  expect(normalizeApiError({ data: { msg: 'Wrong password' }, httpStatus: 401 }).message).toBe('Wrong password');
});

it('finds a reason only in a failure that has one', () => {
  // This carries the general text for unknown failures, which `extractErrorMsg` recognises by
  // comparison and turns into an empty string.
  const unexplained = { msg: normalizeApiError({ httpStatus: 500 }).message };
  const failures = [{ msg: 'no' }, unexplained, { msg: 5 }, new Error('x'), 'x', null];
  expect(failures.map(extractErrorMsg)).toEqual(['no', '', '', '', '', '']);
});

it('tells what the caller has aborted from what broke off by itself', () => {
  const aborted = new HttpError('canceled', { code: 'ERR_CANCELED' });
  // The abort reason is a `DOMException` named `AbortError`; the `TimeoutError` below is told
  // apart from it by its name.
  const stopped = [aborted, new ApiFailure(aborted), AbortSignal.abort().reason];
  const failed = [
    new HttpError('Network Error', { code: 'ERR_NETWORK' }),
    new TypeError('x'),
    new DOMException('', 'TimeoutError'),
  ];
  expect([...stopped, ...failed].map(isCanceled)).toEqual([true, true, true, false, false, false]);
});
