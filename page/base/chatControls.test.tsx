/*
 * Checks when a chat menu entry and a header button are offered, and what a click on them passes
 * on. Each test registers the controls, reads them back through ZERuv as the app would, and then
 * changes the condition they depend on.
 */
import { fireEvent, render, screen } from '@testing-library/react';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { group, startFakeSession } from '@/chat/testing/fakeSession';
import { ZERuv } from '@/framework/app/ZERuv';
import { resetApp } from '@/framework/testing/testApp';
import { registerChannelHeaderRightItems } from './chatControls';
import { registerChatMenus } from './chatMenus';

beforeEach(() => void startFakeSession());

afterEach(() => {
  resetApp();
  vi.useRealTimers();
});

test('“Start group chat” is offered once there is a layer to open, and opens it without a channel', () => {
  registerChatMenus();
  // The menu is worked out on each read: the layer registered below brings up the entry without
  // registering the menus again.
  expect(ZERuv.shared.chatMenus()).toEqual([]);
  const layer = vi.fn();
  ZERuv.endpoints.registerOrganizationalLayer('test', layer);
  const [entry] = ZERuv.shared.chatMenus<{ onClick(): void }>();
  expect(entry).toMatchObject({ key: 'start-group', title: 'Start group chat' });
  entry?.onClick();
  expect(layer.mock.calls).toEqual([[{ channel: undefined }]]);
});

test('the search button needs the service’s switch, and asks for the search of its channel', () => {
  // Asks afresh at each call, so the switch takes effect. The filter removes the false that a
  // button's condition leaves behind.
  const items = () => ZERuv.endpoints.channelHeaderRightItems(group('team')).filter(Boolean);
  const asked = vi.fn();
  ZERuv.mittBus.on('vz:open-channel-search', asked);
  ZERuv.endpoints.registerChannelSearchPanel('test', () => null);
  registerChannelHeaderRightItems();
  ZERuv.remoteConfig.messagesSearchOn = false;
  expect(items()).toEqual([]);
  ZERuv.remoteConfig.messagesSearchOn = true;
  render(items()[0]);
  fireEvent.click(screen.getByRole('button', { name: 'Search chat history' }));
  expect(asked.mock.calls).toEqual([[{ channelId: 'team', channelType: 2 }]]);
});
