import { act, render, screen } from '@testing-library/react';
import { afterEach, it, vi } from 'vitest';
import { onChannelInfo } from '@/base/listeners/imEvents';
import { addCurrentImChannelInfoListener, notifyCurrentImChannelInfoListeners } from '@/framework/im/currentImChannels';
import { resetApp, signInApp } from '@/framework/testing/testApp';
import { userToChannelInfo } from '@/im/convert/channelInfos';
import { NavUser } from './NavRail';

afterEach(() => resetApp());

it('follows the own name, which may change on another device', () => {
  signInApp({ uid: 'ann', token: 't', name: 'Ann' });
  addCurrentImChannelInfoListener(onChannelInfo);
  render(<NavUser onClick={vi.fn()} />);
  act(() => notifyCurrentImChannelInfoListeners(userToChannelInfo({ uid: 'ann', name: 'Annie' })));
  screen.getByRole('button', { name: 'My profile · Annie' });
});
