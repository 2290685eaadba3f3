/*
 * Checks that the user's button in the rail follows a name that arrives as channel info, and that
 * a verified real name becomes the display name.
 */
import { act, render, screen } from '@testing-library/react';
import { afterEach, expect, it, vi } from 'vitest';
import { onChannelInfo } from '@/base/listeners/imEvents';
import { ZERuv } from '@/framework/app/ZERuv';
import { addCurrentImChannelInfoListener, notifyCurrentImChannelInfoListeners } from '@/framework/im/currentImChannels';
import { resetApp, signInApp } from '@/framework/testing/testApp';
import { userToChannelInfo } from '@/im/convert/channelInfos';
import { NavUser } from './NavRail';

afterEach(() => resetApp());

it('follows the own name, which may change on another device', () => {
  signInApp({ uid: 'ann', token: 't', name: 'Ann' });
  // NavUser reads the name from loginInfo, not from the channel info itself, so this listener has
  // to be there before the news arrives.
  addCurrentImChannelInfoListener(onChannelInfo);
  render(<NavUser onClick={vi.fn()} />);
  act(() => notifyCurrentImChannelInfoListeners(userToChannelInfo({ uid: 'ann', name: 'Annie' })));
  screen.getByRole('button', { name: 'My profile · Annie' });

  // Once verified, the real name wins over the account name Annie.
  const verified = { uid: 'ann', name: 'Annie', realname_verified: 1, real_name: 'Ann Lee' };
  act(() => notifyCurrentImChannelInfoListeners(userToChannelInfo(verified)));
  expect(ZERuv.loginInfo.selfDisplayName()).toBe('Ann Lee');
});
