/*
 * Registers the settings drawer as a panel whose code is imported late. The sections are
 * registered before the component is handed out, and the key gives each conversation its own
 * state.
 */
import { ZERuv } from '@/framework/app/ZERuv';
import { lateView } from '@/framework/late/lateView';

const ChannelSetting = lateView(async () => {
  const code = await import('./ChannelSetting');
  code.registerChannelSettingSections();
  return code.ChannelSetting;
});

export function registerChannelSettings(): void {
  ZERuv.endpoints.registerChannelSettingPanel('contacts.channelSetting', (param) => (
    <ChannelSetting key={param.channel.getChannelKey()} {...param} />
  ));
}
