import { createContext, use } from 'react';
import type { DetailActions } from './createDetailActions';
import type { SummaryDetailVM } from './model/SummaryDetailVM';
import type { DetailState } from './model/state';

interface Detail {
  vm: SummaryDetailVM;
  state: DetailState;
  actions: DetailActions;
}

export const DetailContext = createContext<Detail | undefined>(undefined);

/** The task that the page shows, and what can be done with it. */
export function useDetail(): Detail {
  const detail = use(DetailContext);
  if (!detail) throw new Error('Only for the views of a summary’s page');
  return detail;
}
