/*
 * Pins down the form checks and the texts shown for failed requests: what counts as an address,
 * what trimming touches, the order of complaints about a registration, and which service messages
 * reach the user. The expected texts are English, so the tests rely on that locale being current.
 */
import { expect, it, vi } from 'vitest';
import { HttpError } from '@/framework/rest/http';
import { ApiFailure } from '@/framework/rest/normalizeApiError';
import { checkRegisterForm, emptyLoginForm, isValidEmail, type LoginForm, trimEmail } from './formRules';
import { failureText, sanitizeErrorMessage } from './serverErrors';

it('tells e-mail addresses from user names', () => {
  // A domain needs a dot that is neither its first nor its last character. For "a@.b.c" the inner
  // part of ".b.c" is "b.", which has one; for "a@.b" it is empty.
  const texts = ['a@b.c', 'a@.b.c', 'a@b', 'a@.b', 'a@b.', '@b.c', 'a@b@c.d', ' a@b.c', 'a@b .c', 'a@b.c\n'];
  expect(texts.filter(isValidEmail)).toEqual(['a@b.c', 'a@.b.c']);
});

it('takes the blanks from around an e-mail address, and from nothing else', () => {
  // From the third text on, trimming yields no valid address, so the input comes back with its
  // blanks.
  const texts = ['a@b.c ', '\u3000a@b.c\u00a0', ' ann ', ' a@b', 'a@b.c d', '  '];
  expect(texts.map(trimEmail)).toEqual(['a@b.c', 'a@b.c', ...texts.slice(2)]);
});

it('names what is wrong with a registration field by field, and accepts a weak password', () => {
  // The edits pile up on one form, so each step uncovers the next complaint. Length is counted in
  // UTF-16 units: two emoji and "ab" make 2 + 2 + 1 + 1 = 6, just enough.
  const steps: [Partial<LoginForm>, string | undefined][] = [
    [{}, 'Enter a valid email address'],
    [{ registerEmail: 'a@b.c' }, 'Enter the email code'],
    [{ registerEmailCode: '1' }, 'Nickname is required'],
    [{ registerEmailName: ' ' }, 'Password is required'],
    [{ registerEmailPassword: '12345' }, 'Password must be at least 6 characters'],
    [{ registerEmailPassword: '😀😀ab' }, 'Passwords do not match'],
    [{ registerEmailConfirmPassword: '😀😀ab' }, undefined],
  ];
  const form = emptyLoginForm();
  for (const [edit, message] of steps) expect(checkRegisterForm(Object.assign(form, edit))).toBe(message);
});

const GENERIC = 'Operation failed. Please try again later.';

// The known text is matched exactly, so a trailing full stop leaves it untranslated. Fifty
// characters still pass, 51 do not.
it.each([
  ['账号已被禁用', 'Account disabled'],
  ['账号已被禁用。', '账号已被禁用。'],
  ['x'.repeat(50), 'x'.repeat(50)],
  ['x'.repeat(51), GENERIC],
  ['<b>no</b>', GENERIC],
  ['TypeError: x', GENERIC],
  ['at login.go:12', GENERIC],
  [{ msg: 'x' }, GENERIC],
])('shows the service message %j as %j', (message, shown) => {
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  expect(sanitizeErrorMessage(message)).toBe(shown);
});

it('keeps the client’s own words, however long they are', () => {
  // The expected text has 51 characters, one more than a service message may have.
  const failure = new ApiFailure(new HttpError('Failed to fetch', { code: 'ERR_NETWORK' }));
  expect(failureText(failure)).toBe('Network error. Please check your network and retry.');
});
