/*
 * Checks how the built file and the environment combine into one configuration. Each case writes a
 * file, or none, into a fresh home and reads it back with a given environment, so precedence and
 * fallbacks show in the result.
 */
import { expect, test } from 'vitest';
import { readConfig } from './config';
import { createHome } from './testing/testShell';

const ENV = {
  BUILD_API_URL: 'https://api.example/v1/',
  DESKTOP_UPDATE_SIGNING_TEAM_ID: ' TEAM ',
  BUILD_OIDC_TRUSTED_ORIGINS: 'https://env.example/path, ftp://no.example,,https://env.example',
};
/**
 * Only the origin of the API address is kept, so its "/v1/" does not appear here.
 */
const DERIVED = 'https://api.example/api/v1/common/updater/';

function read(file: unknown, env: Record<string, string> = ENV) {
  return readConfig(createHome(file === undefined ? {} : { 'desktop-config.json': file }), env);
}

// A file without the key gives no address, while a blank value, an unreadable file and a missing
// one all reach the derived address.
test.each([
  [{ desktopUpdaterApiUrl: ' https://u.example/x ' }, 'https://u.example/x/'],
  [{ desktopUpdaterApiUrl: 'http://[::1]:8080' }, 'http://[::1]:8080/'],
  [{ desktopUpdaterApiUrl: 'http://u.example/' }, undefined],
  [{ desktopUpdaterApiUrl: 'https://u.example/?a=1' }, undefined],
  [{ desktopUpdaterApiUrl: 5 }, undefined],
  [{}, undefined],
  [{ desktopUpdaterApiUrl: ' ' }, DERIVED],
  ['not JSON', DERIVED],
  [undefined, DERIVED],
])('the updater address of %j is %s', (file, expected) => {
  expect(read(file).updaterApiUrl).toBe(expected);
});

test('an updater address of its own in the environment wins over the derived one', () => {
  const env = { ...ENV, DESKTOP_UPDATER_API_URL: 'https://b.example' };
  expect(read(undefined, env).updaterApiUrl).toBe('https://b.example/');
  expect(read(undefined, { ...env, BUILD_DESKTOP_UPDATER_API_URL: 'https://a.example' }).updaterApiUrl).toBe(
    'https://a.example/',
  );
});

test('a file that lacks a key falls back for the signing identities, but not for the API origin', () => {
  expect(read({ desktopUpdateWindowsPublisherName: ' Example Co. ' })).toMatchObject({
    updaterCodeSigningTeamId: 'TEAM',
    updaterWindowsPublisherName: 'Example Co.',
    oidcApiOrigin: undefined,
  });
});

// One entry that is not text discards the whole list from the file. Rows two and three lack the
// API origin because their file does not name it.
test.each([
  [undefined, ['https://env.example', 'https://api.example']],
  [{ oidcEndSessionOrigins: ['https://id.example/a', 5] }, ['https://env.example']],
  [{ oidcEndSessionOrigins: [' '] }, ['https://env.example']],
  [
    { oidcApiOrigin: 'https://built.example/', oidcEndSessionOrigins: [' https://id.example/a', 'https://id.example'] },
    ['https://id.example', 'https://built.example'],
  ],
])('the sign-out origins of %j are %j', (file, expected) => {
  expect([...read(file).oidcEndSessionOrigins]).toEqual(expected);
});
