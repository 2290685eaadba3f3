import type { SummaryApi } from '../envelope';
import { candidateRoutes } from './chatCandidates';
import { shareRoutes } from './shares';
import { templateRoutes } from './templates';

/** What summaries are made from and shared by. */
export function libraryRoutes(api: SummaryApi): void {
  templateRoutes(api);
  shareRoutes(api);
  candidateRoutes(api);
}
