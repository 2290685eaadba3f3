/*
 * Runs startRealnameVerify() for a user who signed in through the provider corp, and checks which
 * address it opens and what it says when nothing opens.
 */
import { SHELL_DOCUMENT_URL } from '@shared/shellDocument';
import { screen } from '@testing-library/react';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { ZERuv } from '@/framework/app/ZERuv';
import { connectApp, resetApp, signInApp } from '@/framework/testing/testApp';
import { setPageAddress, stubShell } from '@/framework/testing/testWindow';
import { startRealnameVerify } from './startRealnameVerify';

beforeEach(() => {
  connectApp('https://chat.test/v1/');
  signInApp({ uid: 'ann', token: 't', loginProvider: 'corp' });
  ZERuv.remoteConfig.oidcProviders = [
    { id: 'corp', name: 'Corp', authorizePath: '/a', accountUrl: 'https://id.test//' },
  ];
});

afterEach(() => resetApp());

it('goes from the shell through the system browser and back to the web client', async () => {
  // The refusal lets one test check both the address and the warning that follows a failed
  // opening.
  const openExternal = vi.fn().mockResolvedValue({ ok: false });
  stubShell({ zunoDesktop: { links: { openExternal } } });
  setPageAddress(`${SHELL_DOCUMENT_URL}?a=b&verified=0`);

  await startRealnameVerify();
  // The mark replaces verified=0 where it stands, so a=b stays first.
  const returnTo = encodeURIComponent('https://chat.test/me?a=b&verified=1');
  expect(openExternal).toHaveBeenCalledWith(`https://id.test/profile/info?anchor=verification&return_to=${returnTo}`);
  await screen.findByText(/blocked the new window/);
});

// Only corp gets as far as window.open(); retired is not among the providers, and undefined ends
// before the lookup.
it.each([
  ['corp', /blocked the new window/],
  ['retired', /not configured/],
  [undefined, /does not support/],
])('says why nothing opens for the provider %s', async (provider, text) => {
  vi.spyOn(window, 'open').mockReturnValue(null);
  ZERuv.loginInfo.loginProvider = provider;
  await startRealnameVerify();
  await screen.findByText(text);
});
