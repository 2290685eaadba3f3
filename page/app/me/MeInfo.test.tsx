/*
 * Exercises the Me panel through its rendered roles and texts, and MeInfoVM directly for the
 * counting of taps and the date label. Each test starts signed in as ann and ends with the screen
 * cleared and the app reset. The login session is shared state, so a test sets its fields before
 * it renders the panel or asks for a label.
 */
import { act, cleanup, fireEvent, render, screen, within } from '@testing-library/react';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { UserService } from '@/contacts/profile/userService';
import { ZERuv } from '@/framework/app/ZERuv';
import { notifyCurrentImChannelInfoListeners } from '@/framework/im/currentImChannels';
import { resetApp, signInApp } from '@/framework/testing/testApp';
import { blockStorage } from '@/framework/testing/testWindow';
import { userToChannelInfo } from '@/im/convert/channelInfos';
import { MeInfo } from './MeInfo';
import { MeInfoVM } from './MeInfoVM';

beforeEach(() => signInApp({ uid: 'ann', token: 't', name: 'Ann' }));

afterEach(() => {
  cleanup();
  resetApp();
});

/**
 * The given fields are laid over ann's uid and name. The async act lets the answer to the load on
 * mount arrive before the test goes on.
 */
async function show(profile: object, props: Parameters<typeof MeInfo>[0] = {}) {
  vi.spyOn(UserService, 'getUserProfile').mockResolvedValue({ uid: 'ann', name: 'Ann', ...profile });
  await act(async () => render(<MeInfo {...props} />));
}

/**
 * A string has to match the whole accessible name, so 'Female' finds the choice in the dialog and
 * not the row 'Gender Female'.
 */
const press = (name: string) => act(async () => fireEvent.click(screen.getByRole('button', { name })));

const announce = (user: Parameters<typeof userToChannelInfo>[0]) =>
  act(() => notifyCurrentImChannelInfoListeners(userToChannelInfo(user)));

it('shows the contact rows as the deployment says, and keeps them when the own channel changes', async () => {
  ZERuv.loginInfo.shortNo = '10001';
  await show({ phone: '', email: 'ann@acme.test' });
  // The profile has an email, but the remote config hasn't switched contact details on yet.
  expect(screen.queryByText('Email')).toBeNull();

  ZERuv.remoteConfig.profileContactInfoOn = true;
  act(() => ZERuv.remoteConfig.notifyConfigChangeListeners());
  announce({ uid: 'ann', name: 'Annie', sex: 1 });
  // Another person's information must be ignored; otherwise the heading below would read Bo.
  announce({ uid: 'bo', name: 'Bo', sex: 0 });

  screen.getByRole('heading', { name: 'Annie' });
  screen.getByRole('button', { name: 'Gender Male' });
  screen.getByRole('button', { name: / ID 10001$/ });
  screen.getByRole('button', { name: 'ann@acme.test' });
  screen.getByText('This user has not added this information');
});

it('embedded, has the gender in the profile, no experimental features, and reports the verification', async () => {
  // Lab mode is on in storage, so the missing section below can only come from embedding.
  localStorage.setItem('lab_mode_enabled', '1');
  const onRealnameStatusChange = vi.fn();
  await show({ realname_verified: 1, real_name: 'Annabel' }, { embedded: true, onRealnameStatusChange });

  within(screen.getByRole('region', { name: 'Profile' })).getByRole('button', { name: /^Gender/ });
  expect(screen.queryByText(/Preferences|Experimental/)).toBeNull();
  expect(onRealnameStatusChange).toHaveBeenCalledWith(true);
  expect(ZERuv.loginInfo.realName).toBe('Annabel');
});

it('sends only another gender, holds the dialog meanwhile, and keeps a late answer from another session', async () => {
  // Holds the request open until the test calls answer, which leaves time to press Escape and to
  // change the user.
  let answer = () => {};
  const update = vi.spyOn(UserService, 'updateCurrentUser').mockReturnValue(new Promise((done) => (answer = done)));
  // A stored 2 counts as female, so pressing Female sends nothing and just closes the dialog.
  ZERuv.loginInfo.sex = 2;
  await show({});
  await press('Gender Female');
  await press('Female');
  expect(screen.queryByRole('dialog')).toBeNull();

  await press('Gender Female');
  await press('Male');
  fireEvent.keyDown(document, { key: 'Escape' });
  screen.getByRole('dialog', { name: 'Select gender' });

  // The user changes while the request is running, so the late answer must not write the new
  // gender into the session.
  signInApp({ uid: 'bo', token: 'u' });
  await act(async () => answer());
  expect(update.mock.calls).toEqual([[{ sex: '1' }]]);
  expect(ZERuv.loginInfo.sex).toBe(2);
});

it('tells a user without an identity provider that they can’t verify', async () => {
  const open = vi.spyOn(window, 'open');
  await show({});
  await press('Real-name verification Verify');
  expect((await screen.findByRole('alert')).textContent).toContain('does not support');
  expect(open).not.toHaveBeenCalled();
});

it('shows the verification that the user comes back from', async () => {
  await show({});
  screen.getByText('Verify');
  vi.mocked(UserService.getUserProfile).mockResolvedValue({ uid: 'ann', name: 'Ann', realname_verified: 1 });
  // The user isn't verified yet, so coming to the foreground loads the profile again, now with the
  // second mocked answer.
  await act(async () => ZERuv.mittBus.emit('vz:app-foreground'));
  expect(screen.queryByText('Verify')).toBeNull();
});

// In the first case the gaps are 1999 ms, just short enough, so the fifth tap counts. In the
// second the gap from 3 to 2003 is exactly 2000 ms, which starts over at 1, and the count ends at
// 4. In the third the count reaches 5 but can't be stored, so there is no message either.
it.each([
  [[0, 1999, 3998, 5997, 7996], false, true],
  [[0, 1, 2, 3, 2003, 2004, 2005, 2006], false, false],
  [[0, 1, 2, 3, 4], true, false],
])('taps at %j (storage blocked: %s) switch lab mode on: %s', (taps, blocked, enabled) => {
  if (blocked) blockStorage();
  const vm = new MeInfoVM();
  act(() => {
    for (const time of taps) vm.handleShortNoTap(1_000_000 + time);
  });
  expect([vm.isLabModeEnabled, screen.queryByRole('status') !== null]).toEqual([enabled, enabled]);
});

// The same moment is given in seconds and in milliseconds. The middle of the month gives March in
// whichever time zone the test runs. A time of 0 and one too large for a date both give the label
// without a month.
it.each([
  [Date.UTC(2026, 2, 15) / 1000, 'Verified · 2026-03'],
  [Date.UTC(2026, 2, 15), 'Verified · 2026-03'],
  [0, 'Verified'],
  [1e20, 'Verified'],
])('labels a verification at %d', (time, label) => {
  ZERuv.loginInfo.realnameVerifiedAt = time;
  expect(new MeInfoVM().formatVerifiedAtLabel()).toBe(label);
});
