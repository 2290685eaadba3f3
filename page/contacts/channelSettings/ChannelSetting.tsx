/*
 * Draws the settings drawer of one conversation, while its two view models live on when the drawer
 * is closed. The state `drawn` trails `isOpen`: an opening raises its number, which is the page's
 * key, and a closing leaves the page mounted until a timer sets the number to 0, at which nothing
 * is drawn. The page's sections come from the registry, which reads the view model as route data,
 * and the persona's section follows them if there is one to offer.
 */
import { useEffect, useState } from 'react';
import { ZERuv } from '@/framework/app/ZERuv';
import { Sections } from '@/framework/controls/Sections';
import { Skeleton } from '@/framework/controls/Skeleton';
import { PlaceContext, useInnerPlace } from '@/framework/leaving/useUnfinishedWork';
import type { ChannelSettingPanelParam } from '@/framework/registry/endpointCommon';
import { useI18n } from '@/framework/text/I18nProvider';
import { t } from '@/framework/text/i18n';
import { useViewModel } from '@/framework/viewModel/useViewModel';
import { RoutePage } from '@/framework/viewQueue/RoutePage';
import { CHANNEL_TYPE_CUSTOMER_SERVICE, CHANNEL_TYPE_THREAD } from '@/imClient/channelIds';
import { ChannelSettingVM } from './ChannelSettingVM';
import { PageFailure } from './PageFailure';
import { PersonaReplyVM } from './PersonaReplyVM';
import { type ChannelSettingRouteData, memberCountOf, type SettingsRoute } from './routeData';
import { buildPersonaSection } from './sections/preferences';

export { registerChannelSettingSections } from './sections/registerSections';

/** The drawer has slid out of sight by then. */
const GONE_AFTER_MS = 200;

/** The settings of a conversation. They load with it, but are drawn only while they are open, each time anew. */
export function ChannelSetting({ channel, isOpen, conversationContext, onClose }: ChannelSettingPanelParam) {
  useI18n();
  const vm = useViewModel(() => new ChannelSettingVM(channel));
  const persona = useViewModel(() => new PersonaReplyVM(channel));
  // A persona may have been made or switched since the chat opened.
  useEffect(() => {
    if (isOpen) void persona.refreshOboScope();
  }, [isOpen, persona]);
  const place = useInnerPlace();
  const [drawn, setDrawn] = useState({ isOpen: false, opening: 0 });
  // Setting the state while rendering makes React render again at once, before the old state is
  // shown. Reopening before the timer has fired takes the number from 1 to 2, so the page gets a
  // new key and starts afresh. A closing adds 0, so the same page slides out.
  if (drawn.isOpen !== isOpen) setDrawn({ isOpen, opening: drawn.opening + Number(isOpen) });
  useEffect(() => {
    if (isOpen || drawn.opening === 0) return;
    // What is being saved may be refused before the drawer has gone.
    void place.end();
    const timer = setTimeout(() => setDrawn({ isOpen, opening: 0 }), GONE_AFTER_MS);
    // Reopening cancels the removal. Otherwise the timer would reset the number under an open
    // drawer, and the page would start over and lose its state.
    return () => clearTimeout(timer);
  }, [isOpen, drawn.opening, place]);
  if (drawn.opening === 0) return null;

  function drawSections(route: SettingsRoute) {
    if (!vm.channelInfo) {
      // The comparison is with undefined because an empty reason is a failure too, and would
      // otherwise leave the skeleton standing for good.
      if (vm.loadFailure === undefined) return <Skeleton face={0} label={t('base.common.loading')} />;
      return <PageFailure reason={vm.loadFailure} onRetry={vm.retry} />;
    }
    vm.conversationContext = conversationContext;
    // Has to come before the registry is asked, since the sections take their data from this
    // route.
    route.setRouteData(vm);
    const own = persona.isOffered ? [buildPersonaSection(persona)] : [];
    return <Sections sections={[...ZERuv.shared.channelSettings(route), ...own]} />;
  }

  return (
    <PlaceContext value={place}>
      <RoutePage key={drawn.opening} title={titleOf(vm)} onClose={onClose} render={drawSections} />
    </PlaceContext>
  );
}

function titleOf({ channel, channelInfo, subscriberAll }: ChannelSettingRouteData): string {
  if (channel.channelType === CHANNEL_TYPE_THREAD) return t('base.channelSetting.threadTitle');
  const count = memberCountOf(channelInfo, subscriberAll);
  // A count of 0 means that neither the service's count nor a member is known yet, so the title
  // goes without a number.
  if (channel.channelType === CHANNEL_TYPE_CUSTOMER_SERVICE || count === 0) return t('base.channelSetting.title');
  return t('base.channelSetting.titleWithCount', { values: { count } });
}
