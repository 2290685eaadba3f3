/*
 * Checks how applyLoginResp turns a response into the window's session: loosely typed fields are
 * read, nothing of an earlier session shines through, and a refused response leaves everything as
 * it was. The tests work on one shared session object, which resetApp clears between them.
 */
import { afterEach, expect, it } from 'vitest';
import { ZERuv } from '@/framework/app/ZERuv';
import { resetApp } from '@/framework/testing/testApp';
import { i18n } from '@/framework/text/i18n';
import { applyLoginResp, parseLoginResp } from './loginResponse';

afterEach(() => resetApp());

const session = ZERuv.loginInfo;
/**
 * The least that is accepted: a user and a token, neither empty.
 */
const ann = { uid: 'ann', token: 'secret' };

// Verification and time may come as strings, but sex must be a number, so "1" falls back to 0. A 2
// is neither yes nor no and gives undefined.
it.each([
  [{ realname_verified: 'true' }, { realnameVerified: true }],
  [{ realname_verified: '0' }, { realnameVerified: false }],
  [{ realname_verified: 2 }, { realnameVerified: undefined }],
  [{ realname_verified_at: '1700000000' }, { realnameVerifiedAt: 1_700_000_000 }],
  [{ realname_verified_at: -1 }, { realnameVerifiedAt: undefined }],
  [{ realname_verified_at: true }, { realnameVerifiedAt: undefined }],
  [
    { sex: '1', name: 7 },
    { sex: 0, name: '', realName: undefined },
  ],
])('reads %j over an earlier session', (fields, expected) => {
  // Fills the fields under test first, so a value left over from this response would show.
  applyLoginResp({ ...ann, sex: 1, name: 'A', realname_verified: 1, real_name: 'A', realname_verified_at: 5 }, 'local');
  applyLoginResp({ ...ann, ...fields }, 'local');
  expect(session).toMatchObject(expected);
});

it('takes over a language that the client speaks', () => {
  applyLoginResp({ ...ann, language: 'zh_TW' }, 'local');
  applyLoginResp({ ...ann, language: 'fr' }, 'local');
  expect(i18n.getLocale()).toBe('zh-CN');
});

it('changes nothing for a response without a token', () => {
  applyLoginResp(ann, 'local');
  // The language differs on purpose: had it been applied before the check, the locale would no
  // longer be en-US.
  expect(() => applyLoginResp({ uid: 'bo', token: '', language: 'zh' }, 'other')).toThrow('missing required fields');
  expect([session.uid, session.loginProvider, i18n.getLocale()]).toEqual(['ann', 'local', 'en-US']);
  expect(() => parseLoginResp('[]')).toThrow('not an object');
  expect(() => parseLoginResp('{"uid"')).toThrow('not JSON');
});
