/*
 * Lets the user hand the group over to another member. `pushTransferPage` opens a picker for one
 * person, and its choice goes to `askToTransfer`, which asks for confirmation and then sends the
 * request. The picker is closed only after the transfer has succeeded; after a failure it stays,
 * and so does the question.
 */
import { ZERuv } from '@/framework/app/ZERuv';
import { beginDeed } from '@/framework/controls/deed';
import { toast } from '@/framework/controls/toast';
import { vzConfirm } from '@/framework/controls/vzConfirm';
import { t } from '@/framework/text/i18n';
import { memberName } from '@/im/channels/channelName';
import type { Channel, Subscriber } from '@/imClient/records';
import type { ChannelSettingRouteData, SettingsRoute } from '../channelSettings/routeData';
import { type MemberChoice, pushChoicePage } from '../members/choicePage';
import { isBotMember } from '../members/memberFacts';
import { createChannelSettingMemberSearch } from '../members/memberSearch';
import { SubscriberList } from '../members/SubscriberList';
import { transferChannelSettingOwner } from '../operations/settingOperations';

/**
 * Leaves out the logged-in user, since handing the group to oneself would change nothing, and
 * bots.
 */
const mayBecomeOwner = (member: Subscriber) => member.uid !== ZERuv.loginInfo.uid && !isBotMember(member);

export function pushTransferPage({ channel, subscribers }: ChannelSettingRouteData, route: SettingsRoute): void {
  const list = { channel, filter: mayBecomeOwner, localSearch: createChannelSettingMemberSearch(subscribers) };
  pushChoicePage(route, {
    title: 'base.module.channelSettings.transferOwnerSelect',
    hint: 'base.module.channelSettings.transferOwnerSelectOne',
    draw: (onSelect) => <SubscriberList {...list} singleSelect onSelect={onSelect} />,
    onFinish: (choice) => askToTransfer(channel, choice),
  });
}

function askToTransfer(channel: Channel, { selected: [successor], close }: MemberChoice): void {
  // Finishing without a choice leaves `successor` undefined. Nothing is asked then, and the picker
  // stays open.
  if (!successor) return;
  vzConfirm({
    title: t('base.module.channelSettings.transferOwner'),
    content: t('base.module.channelSettings.transferOwnerConfirm', { values: { name: memberName(successor) } }),
    async onOk() {
      const complain = beginDeed('base.module.channelSettings.transferOwnerFailed');
      try {
        await transferChannelSettingOwner(channel, successor.uid);
      } catch (failure) {
        // Has to come before the rethrow, which ends this handler.
        complain(failure);
        // Keeps the question open.
        throw failure;
      }
      // Reached only if the request succeeded, as the catch above throws again. `close` belongs to
      // the picker page, not to the question.
      toast.success(t('base.module.channelSettings.transferOwnerSuccess'));
      close();
    },
  });
}
