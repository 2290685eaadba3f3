import { ZERuv } from '@/framework/app/ZERuv';
import { lateView } from '@/framework/late/lateView';
import { EndpointID } from '@/framework/registry/endpointKeys';
import { convoyPreviewClickHandler } from './links/convoyLinks';

const ChannelSearchPanel = lateView(() => import('./channel/ChannelSearchPanel').then((m) => m.ChannelSearchPanel));
const GlobalSearch = lateView(() => import('./global/GlobalSearch').then((m) => m.GlobalSearch));

export function registerSearch(): void {
  ZERuv.endpoints.registerGlobalSearch('search.global', (param) => <GlobalSearch {...param} />);
  ZERuv.endpoints.registerChannelSearchPanel('search.channel', (param) => <ChannelSearchPanel {...param} />);
  // What is typed right after a click on a search would otherwise be lost while its code is on the way.
  for (const { code } of [GlobalSearch, ChannelSearchPanel]) code.fetchAhead();
  ZERuv.endpointManager.setMethod(EndpointID.convoyPreviewClickHandler, convoyPreviewClickHandler);
}
