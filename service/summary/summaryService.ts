/*
 * Gathers the summary feature's start-up, samples and routes into one service object. Most route
 * groups register through the wrapper that `createSummaryApi` makes around the given api, while
 * the document lists and the control routes register on that api directly.
 */
import type { OutsideService } from '../outsideService';
import { agentRoutes } from './agent/agentRoutes';
import { controlRoutes } from './control';
import { createSummaryApi } from './envelope';
import { startHeartbeat } from './heartbeat';
import { documentListRoutes } from './library/documentLists';
import { libraryControlRoutes } from './library/libraryControl';
import { libraryRoutes } from './library/libraryRoutes';
import { addSamples } from './samples';
import { scheduleRoutes } from './scheduleRoutes';
import { taskRoutes } from './taskRoutes';
import { teamRoutes } from './teamRoutes';
import { textRoutes } from './textRoutes';

export const summaryService: OutsideService = {
  start: startHeartbeat,
  addSamples,

  routes(api) {
    const summaryApi = createSummaryApi(api);
    // A group in this list receives the wrapper, never the bare api.
    for (const addRoutes of [agentRoutes, taskRoutes, teamRoutes, textRoutes, scheduleRoutes, libraryRoutes])
      addRoutes(summaryApi);
    documentListRoutes(api);
  },

  controlRoutes(api) {
    controlRoutes(api);
    libraryControlRoutes(api);
  },
};
