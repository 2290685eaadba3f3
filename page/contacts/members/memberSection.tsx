/*
 * Decides whether the settings of a channel show a members row, and opens the pages behind it. The
 * route data goes through `memberRows`, which returns no row for channels without a member list of
 * their own and otherwise wires two ways on: the full list, and the removal page if the viewer may
 * remove somebody. `viewerOf` turns the same data into the viewer that the removal rules judge, so
 * the row and the buttons in the list follow one rule.
 */
import { ZERuv } from '@/framework/app/ZERuv';
import type { Row } from '@/framework/registry/sectionManager';
import { I18nText } from '@/framework/text/I18nProvider';
import { useChannelInfo } from '@/im/channels/useChannelInfo';
import { isGroupDisbanded } from '@/imClient/cache/groupDisband';
import { CHANNEL_TYPE_CUSTOMER_SERVICE, CHANNEL_TYPE_GROUP, CHANNEL_TYPE_THREAD } from '@/imClient/channelIds';
import type { Subscriber } from '@/imClient/records';
import { type ChannelSettingRouteData, memberCountOf, type SettingsRoute } from '../channelSettings/routeData';
import { row } from '../channelSettings/rows/settingRows';
import { createChannelSettingMemberSearch } from './memberSearch';
import { askToRemoveMember, pushRemovalPage } from './removal';
import { canRemoveChannelSettingSubscriber, type Viewer } from './removalRules';
import { SubscriberList } from './SubscriberList';
import { Subscribers } from './Subscribers';

export function memberRows(data: ChannelSettingRouteData, route: SettingsRoute): Row[] {
  const { channel, channelInfo, subscribers } = data;
  const type = channel.channelType;
  // An empty array means that the section has no row.
  if (type === CHANNEL_TYPE_CUSTOMER_SERVICE || type === CHANNEL_TYPE_THREAD) return [];
  if (type === CHANNEL_TYPE_GROUP && isGroupDisbanded(channelInfo)) return [];

  const count = memberCountOf(channelInfo, subscribers);
  // Owner and managers pass without a look at the members. For anybody else the search stops at
  // the first removable member, which under the removal rules is a bot of their own.
  const mayRemove = data.isManagerOrCreatorOfMe || data.subscriberAll.some((member) => canRemove(data, member));
  const openRemoval = () => pushRemovalPage(route, { ...viewerOf(data), channel, initialSubscribers: subscribers });
  return [
    row('members', Subscribers, {
      channel,
      subscribers,
      count,
      onViewAll: () => pushMemberList(data, route),
      onRemove: mayRemove ? openRemoval : undefined,
    }),
  ];
}

function viewerOf({ subscriberOfMe }: ChannelSettingRouteData): Viewer {
  // Without `subscriberOfMe` the role is undefined, and the rules then leave only the viewer's own
  // bots removable.
  return { viewerUid: ZERuv.loginInfo.uid, viewerRole: subscriberOfMe?.role };
}

function canRemove(data: ChannelSettingRouteData, member: Subscriber): boolean {
  return canRemoveChannelSettingSubscriber(viewerOf(data), member);
}

function pushMemberList(data: ChannelSettingRouteData, route: SettingsRoute): void {
  const { channel, subscribers } = data;
  // Owner and managers would get a button on nearly every row; they have the removal page.
  const removeAction = {
    canRemove: (member: Subscriber) => !data.isManagerOrCreatorOfMe && canRemove(data, member),
    onRemove: (member: Subscriber) => askToRemoveMember(channel, member),
  };
  // Made once per opened page. It searches the `subscribers` of this moment, and its index is not
  // rebuilt when members come or go.
  const localSearch = createChannelSettingMemberSearch(subscribers);
  route.push(<SubscriberList channel={channel} localSearch={localSearch} removeAction={removeAction} />, {
    title: <MemberListTitle data={data} />,
  });
}

/** A pushed title gets no new properties, so it follows the count by itself. */
function MemberListTitle({ data }: { data: ChannelSettingRouteData }) {
  // Reading the information through the hook is what redraws the title; `data` is the object that
  // was handed over at the push.
  const count = memberCountOf(useChannelInfo(data.channel).info, data.subscribers);
  return <I18nText k="base.subscribers.memberListWithCount" values={{ count }} />;
}
