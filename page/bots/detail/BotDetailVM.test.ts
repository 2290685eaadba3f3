/*
 * Tests the view model with its services replaced: what it shows when the user record can't be
 * had, and how it treats a description that is too long and changes while it is being saved.
 */
import { afterEach, expect, it, vi } from 'vitest';
import { UserService } from '@/contacts/profile/userService';
import { currentImRuntime } from '@/framework/im/currentImRuntime';
import { resetApp, signInApp } from '@/framework/testing/testApp';
import { AgentCardService } from '../agent/agentCardService';
import { BotManageService } from '../manage/botManageService';
import { heldRequests } from '../testing/heldRequests';
import { BotDetailVM } from './BotDetailVM';

afterEach(() => resetApp());

it('falls back to the channel information, whose odd commands are dropped, and still knows the creator', async () => {
  signInApp({ uid: 'ivy', token: 't' });
  const vm = new BotDetailVM('pilot');
  const orgData = { bot_creator_uid: 'ivy', follow: 1, bot_commands: '[{"cmd":"/a"},null,{"cmd":{}}]' };
  currentImRuntime().config.provider.channelInfoCallback = async (channel) => ({ channel, title: 'Pilot', orgData });
  vi.spyOn(UserService, 'getUserProfile').mockRejectedValue(new Error('Offline'));
  vi.spyOn(AgentCardService, 'getReportStatus').mockResolvedValue(true);
  vm.didMount();
  // The report status is asked for last, and only for the creator. Once it is there, the profile
  // is loaded and the creator was recognised.
  await expect.poll(() => vm.state.reported).toBe(true);
  expect(vm.state.profile).toMatchObject({
    name: 'Pilot',
    username: 'pilot',
    isFriend: true,
    commands: [{ command: '/a' }],
  });
});

it('cuts a description between characters, sends it once, and shows what was sent', async () => {
  const saves = heldRequests();
  vi.spyOn(UserService, 'getUserProfile').mockResolvedValue({ uid: 'pilot', name: 'Pilot' });
  vi.spyOn(BotManageService, 'updateDescription').mockImplementation(saves.request);
  const vm = new BotDetailVM('pilot');
  vm.didMount();
  await expect.poll(() => vm.state.profile).toBeDefined();

  // The emoji takes two UTF-16 units, so the draft has 201, one above the limit. A plain cut at
  // 200 would leave half an emoji; dropping it whole leaves the 199 letters.
  const sent = 'a'.repeat(199);
  vm.setDescriptionDraft(`${sent}🎉`);
  void vm.saveDescription();
  // The first request is still held here. The dictation changes the draft but not what was sent,
  // and the busy flag turns the second save away.
  vm.addDictation('Late words', 'all');
  void vm.saveDescription();
  await saves.answer(0);
  vi.mocked(UserService.getUserProfile).mockRejectedValue(new Error('Offline'));
  // This load fails, and a failed load must leave the profile that already shows as it is.
  vm.renew();
  await new Promise((resolve) => setTimeout(resolve));
  expect([saves.calls, vm.state.profile?.description]).toEqual([[['pilot', sent]], sent]);
});
