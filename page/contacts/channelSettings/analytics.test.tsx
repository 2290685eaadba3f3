/*
 * Clicks one row of a group's settings in each case and compares everything that reaches
 * `Zoz.shared.track` with the expected list. The caches are filled before rendering, so the rows
 * are there at the first drawing and needn't be waited for. Click delegation and the rows' own
 * calls report to the same spied object, so both kinds of event land in one list, in their order.
 */
import { act, fireEvent, render, screen } from '@testing-library/react';
import { afterEach, expect, onTestFinished, test, vi } from 'vitest';
import { group, infoOf, startFakeSession } from '@/chat/testing/fakeSession';
import { installClickDelegation } from '@/framework/analytics/collectors/clickDelegation';
import { Zoz } from '@/framework/analytics/zoz';
import { ZERuv } from '@/framework/app/ZERuv';
import { resetApp } from '@/framework/testing/testApp';
import { GroupRole } from '@/im/model/roles';
import { ChannelDataSource } from '@/im/sources/channelDataSource';
import { setImChannelInfoCache } from '@/imClient/cache/channelInfo';
import { setImChannelSubscribersCache } from '@/imClient/cache/subscribers';
import { ChannelSetting, registerChannelSettingSections } from './ChannelSetting';

afterEach(() => {
  resetApp();
  vi.useRealTimers();
});

const { owner, normal } = GroupRole;
const inCrew = { channel_id: 'crew' };

// An empty list means that the click must record nothing for that role. Muting expects two events,
// with the switch's own first, because the toggle row tracks before it calls `onChange`.
test.each<[string, number, unknown[][]]>([
  ['Group chat name', normal, [['group_name_edit_opened', inCrew]]],
  ['Group announcement', owner, [['group_announcement_edit_opened', inCrew]]],
  ['Group announcement', normal, []],
  ['Remark', normal, [['conversation_remark_edit_opened', inCrew]]],
  ['My nickname in this group', normal, [['group_nickname_edit_opened', inCrew]]],
  ['Transfer owner', owner, [['group_transfer_dialog_opened', {}]]],
  ['Remove members', owner, [['group_member_remove_dialog_opened', {}]]],
  ['Clear chat history', normal, [['conversation_clear_dialog_opened', {}]]],
  ['Delete and leave', normal, [['conversation_leave_dialog_opened', inCrew]]],
  ['Delete and leave', owner, []],
  [
    'Mute notifications',
    normal,
    [
      ['group_setting_toggled', { setting_key: 'mute', state: 'on' }],
      ['conversation_muted', { action: 'mute', ...inCrew }],
    ],
  ],
])('what a click on "%s" records for the role %i', async (title, role, events) => {
  const { im, settle } = startFakeSession();
  const crew = group('crew');
  ZERuv.dataSource.channelDataSource = new ChannelDataSource();
  setImChannelInfoCache(im, infoOf(crew));
  setImChannelSubscribersCache(im, crew, [{ uid: 'ann', name: 'Ann', role, status: 1 }]);
  // The late view does this when it loads the drawer's code. The component is imported directly
  // here, so the test has to do it.
  registerChannelSettingSections();
  const track = vi.spyOn(Zoz.shared, 'track');
  onTestFinished(installClickDelegation(Zoz.shared));
  render(<ChannelSetting isOpen channel={crew} onClose={() => {}} />);

  // A row whose title isn't found as text is sought by its label. That second search throws if it
  // finds nothing, so a missing row can't pass for one that records nothing.
  fireEvent.click(screen.queryByText(title) ?? screen.getByLabelText(title));
  // Lets the work that the click began finish first, so that a late event is compared too.
  await act(settle);
  expect(track.mock.calls).toEqual(events);
});
