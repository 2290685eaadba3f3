/*
 * Pins the rules of the update check and of the saved file name in tables of input and expected
 * result. Versions, addresses and names go straight to their functions, while replies pass through
 * a parser set to Windows and one download origin. The cases share nothing but constants, so their
 * order is free.
 */
import { describe, expect, it } from 'vitest';
import { getDownloadedUpdateFileName } from './packageFileName';
import { buildUpdaterCheckUrl, isNewerVersion, normalizeUpdaterApiBaseUrl } from './updateCore';
import { getUpdateErrorPayload } from './updateError';
import { parseUpdaterCheckResult } from './updatePayload';

it('takes updates only from https or from this machine', () => {
  const checkUrl = (updaterApiUrl: string) =>
    buildUpdaterCheckUrl({ updaterApiUrl, version: '1.4.2+7', platform: 'macos' });
  expect(checkUrl('https://up.example/v1')).toBe('https://up.example/v1/macos/1.4.2%2B7');
  expect(checkUrl('http://[::1]:81/v1/?')).toBe('http://[::1]:81/v1/macos/1.4.2%2B7');
  // The host only begins with localhost, so a comparison by prefix would wrongly let plain http
  // through.
  expect(() => normalizeUpdaterApiBaseUrl('http://localhost.example/')).toThrow('must be https');
  expect(() => normalizeUpdaterApiBaseUrl('https://up.example/?a')).toThrow('must not include query or hash');
});

// Parts compare as numbers, so 10 beats 9, and a missing part counts as zero, so 1.2 equals 1.2.0.
// A suffix, a fifth part or a doubled v makes the answer false, on whichever side it stands.
it.each([
  ['1.2.10', '1.2.9', true],
  [' V2.0 ', '1.9.9.9', true],
  ['1.2.0.1', '1.2', true],
  ['01.3', '1.2', true],
  ['1.2', '1.2.0', false],
  ['1.9', '2.0', false],
  ['1.3.0-beta', '1.2.0', false],
  ['1.2.3.4.5', '1.0', false],
  ['vv2.0', '1.0', false],
  ['2.0', '1.0.0-rc.1', false],
])('"%s" is newer than %s: %s', (candidate, current, newer) => {
  expect(isNewerVersion(candidate, current)).toBe(newer);
});

describe('a reply of the service', () => {
  const sha256 = 'ab'.repeat(32);
  // 84 characters, two more and the padding: the 86 plus two that the parser takes for Base64. Its
  // case must survive, unlike that of a hexadecimal digest.
  const base64 = `${'aB+/'.repeat(21)}aB==`;
  const offer = { version: '2.0', url: 'https://up.example/a.exe', sha256 };
  const parse = (reply: unknown) =>
    parseUpdaterCheckResult(reply, { expectedDownloadOrigin: 'https://up.example', platform: 'windows' });

  // An object under data replaces the offer around it even when empty, and a null there ends the
  // reading at once.
  it.each([null, 'text', {}, { ...offer, data: null }, { ...offer, data: {} }, { ...offer, has_update: ' False ' }])(
    'offers nothing: %j',
    (reply) => expect(parse(reply)).toBeUndefined(),
  );

  // A null address gives way to its alias, but an empty sha256 hides checksum_sha256, so that
  // offer rests on its sha512 alone. Unknown flags such as 'yes' and 2 count as neither true nor
  // false.
  it.each([
    [
      { data: { ...offer, version: ' 3.0 ', notes: 7, is_force: '1' } },
      { version: '3.0', notes: '', forceUpdate: true },
    ],
    [
      { ...offer, data: 'text', update: 'yes', force: 2 },
      { version: '2.0', forceUpdate: false },
    ],
    [{ ...offer, url: null, downloadUrl: 'https://UP.example/b%2Eexe' }, { url: 'https://up.example/b%2Eexe' }],
    [
      { ...offer, sha256: '', checksum_sha256: sha256, signature: base64 },
      { sha256: '', sha512: base64 },
    ],
    [
      { ...offer, checksum: 'AB'.repeat(64) },
      { sha256, sha512: 'ab'.repeat(64) },
    ],
  ])('offers an update: %j', (reply, update) => expect(parse(reply)).toMatchObject(update));

  it.each([
    [{ version: ' ' }, 'missing version', 'check-failed'],
    [{ url: '', download_url: offer.url }, 'missing url', 'check-failed'],
    [{ url: 'http://localhost/a.exe' }, 'must be https', 'check-failed'],
    [{ url: 'https://up.example:8443/a.exe' }, 'origin does not match', 'check-failed'],
    [{ url: 'https://up.example/a.zip?a.exe' }, 'extension does not match', 'check-failed'],
    [{ url: 'https://up.example/%E0%A4%A.exe' }, 'path is malformed', 'check-failed'],
    [{ sha256: null }, 'missing package checksum', 'updater-misconfigured'],
    [{ sha256: 'abc', sha512: base64 }, 'sha256 is invalid', 'updater-misconfigured'],
    [{ sha512: ' ' }, 'sha512 is invalid', 'updater-misconfigured'],
    [{ sha512: `${'a'.repeat(87)}=` }, 'sha512 is invalid', 'updater-misconfigured'],
  ])('is refused with %j', async (change, message, code) => {
    // The parser throws synchronously; called inside a promise chain, its error reaches the catch.
    // An offer accepted by mistake would come through as the outcome and fail the comparison.
    const outcome = await Promise.resolve({ ...offer, ...change })
      .then(parse)
      .catch((error) => getUpdateErrorPayload(error, 'check-failed'));
    expect(outcome).toEqual({ message: expect.stringContaining(message), code });
  });
});

// The name is decoded before it is cleaned, so escaped separators turn into underscores too. The
// long one is cut to 156 characters plus .deb, 160 in all.
it.each([
  ['Client%20Setup%201.4.2.exe', 'windows', 'Client Setup 1.4.2.exe'],
  ['Client-1.4.2-x86_64.AppImage', 'linux', 'Client-1.4.2-x86_64.appimage'],
  ['客户端.zip', 'macos', '___.zip'],
  ['..hidden.zip', 'macos', 'hidden.zip'],
  ['..%2F..%5Cevil.exe', 'windows', '_.._evil.exe'],
  ['.zip', 'macos', 'suilan-1.4.2.zip'],
  [`${'a'.repeat(300)}.deb`, 'linux', `${'a'.repeat(156)}.deb`],
  ['', 'macos', 'suilan-1.4.2.zip'],
] as const)('saves the package "%s" under a safe name', (name, platform, saved) => {
  expect(getDownloadedUpdateFileName(`https://up.example/dl/${name}`, '1.4.2', platform)).toBe(saved);
});
