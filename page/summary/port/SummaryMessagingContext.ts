import { createContext, useContext } from 'react';
import type { SummaryMessagingPort } from '../service/messaging';
import { legacySummaryMessagingPort } from './legacySummaryMessagingPort';

/** A host other than the chat puts its own port here. */
export const SummaryMessagingContext = createContext<SummaryMessagingPort>(legacySummaryMessagingPort);

export function useSummaryMessaging(): SummaryMessagingPort {
  return useContext(SummaryMessagingContext);
}
