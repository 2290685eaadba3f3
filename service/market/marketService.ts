/*
 * Puts the market's HTTP routes, control routes and sample data into one object for the service to
 * mount. Routes under the market and convoy prefixes share one translator of refusals. Installing
 * and the two convoy lists pass the caller through `viewerOf`, so somebody who isn't in the space
 * is refused before anything is installed or listed.
 */
import type { OutsideService } from '../outsideService';
import { marketControlRoutes } from './marketControl';
import { pluginRoutes } from './pluginRoutes';
import { viewerOf } from './plugins';
import { demoServerRoutes } from './probe/demoServers';
import { probe } from './probe/probe';
import { refuseInMarketTerms } from './refusals';
import { reviewRoutes } from './reviewRoutes';
import { addMarketSamples } from './sample/marketSamples';
import { install, runtimesIn, workspacesFor } from './skein/skein';
import { uploadRoutes } from './skills/uploadRoutes';

/** The marketplace of skills, connectors, experts and squads, and the service that runs installed agents. */
export const marketService: OutsideService = {
  routes(api) {
    const market = api.under('/market/api/v1/', refuseInMarketTerms);
    pluginRoutes(market);
    reviewRoutes(market);
    uploadRoutes(market);
    market.post('plugins/install', (call) => {
      const place = { workspaceId: call.body.text('workspace_id'), runtimeId: call.body.text('runtime_id') };
      return { data: install(viewerOf(call), call.body.text('plugin_id'), place) };
    });
    market.post('mcps/_probe', async (call) => ({ data: await probe(call) }));
    // Takes the bare `api`, not `market`: the demo servers answer outside the market's prefix and
    // its wording of refusals.
    demoServerRoutes(api);

    const convoy = api.under('/convoy/api/v1/', refuseInMarketTerms);
    convoy.get('workspaces', (call) => workspacesFor(viewerOf(call)).map(({ id, name }) => ({ id, name })));
    convoy.get('runtimes', (call) => runtimesIn(viewerOf(call), call.query.text('workspace_id')));
  },
  controlRoutes: marketControlRoutes,
  addSamples: addMarketSamples,
};
