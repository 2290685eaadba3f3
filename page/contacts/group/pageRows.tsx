// The rows that a group and its threads both have. Each leads to a page.
import { ZERuv } from '@/framework/app/ZERuv';
import { lateView } from '@/framework/late/lateView';
import type { Row } from '@/framework/registry/sectionManager';
import { I18nText } from '@/framework/text/I18nProvider';
import { type TextKey, t } from '@/framework/text/i18n';
import type { Channel } from '@/imClient/records';
import type { SettingsRoute } from '../channelSettings/routeData';
import { ChannelSettingIconRow, row } from '../channelSettings/rows/settingRows';
import { GroupMdVM } from './GroupMdVM';

/**
 * A file name, so it stands untranslated as the title of both the row and the page.
 */
const GROUP_MD = 'GROUP.md';

const GroupMdEditor = lateView(() => import('./GroupMdEditor').then((code) => code.GroupMdEditor));

interface GroupMdState {
  channel: Channel;
  /** As the channel's information has them; undefined until that is there. */
  has: unknown;
  version: unknown;
  canEdit: boolean;
}

export function groupMdRow(route: SettingsRoute, state: GroupMdState, trackEvent?: string): Row {
  const { channel, has, version, canEdit } = state;
  // `version` is unchecked data. Both 3 and "3" give 3, while undefined or a text that isn't a
  // number becomes NaN and then 0.
  const configured = t('base.module.channelSettings.configuredVersion', { values: { version: Number(version) || 0 } });
  // Three outcomes: a truthy `has` shows the version, a known falsy one such as 0 shows "not
  // configured", and undefined shows nothing, because the state isn't known yet.
  const icon = has ? configured : has !== undefined && t('base.module.channelSettings.notConfigured');
  const onClick = () => {
    // Made anew at each click, so an edit from an earlier opening isn't carried over in the view
    // model. The callback lets it leave the page.
    const vm = new GroupMdVM(channel, () => route.pop());
    route.push(<GroupMdEditor vm={vm} canEdit={canEdit} />, { title: GROUP_MD });
  };
  return row('groupMd', ChannelSettingIconRow, { title: GROUP_MD, icon, onClick }, trackEvent);
}

/**
 * Derived from the endpoint's own signature, so a change there turns up as a type error at the
 * callers here.
 */
type WebhookTarget = Parameters<typeof ZERuv.endpoints.channelWebhookPanel>[0];

/** None while no feature supplies the page. */
export function webhookRows(route: SettingsRoute, title: TextKey, target: WebhookTarget, trackEvent?: string): Row[] {
  const { endpoints } = ZERuv;
  // Asked first, because the click below calls the endpoint without a check of its own.
  if (!endpoints.isFilled('channelWebhookPanel')) return [];
  const onClick = () => route.push(endpoints.channelWebhookPanel(target), { title: <I18nText k={title} /> });
  return [row('webhooks', ChannelSettingIconRow, { title: t(title), onClick }, trackEvent)];
}
