import { createContext, use } from 'react';
import type { SummaryCitation, SummaryMember, SummaryTeamCitation } from '../service/records';

/** What the badges of one text share. It comes by a context, so that pinning one parses nothing again. */
export interface CitationScope {
  citations: readonly SummaryCitation[];
  teamCitations: readonly SummaryTeamCitation[];
  members: readonly SummaryMember[];
  disableTeamMemberPreview: boolean;
  /** Of the one badge whose card is pinned. */
  activeKey?: string;
  setActiveKey(key: string | undefined): void;
}

export const CitationContext = createContext<CitationScope>({
  citations: [],
  teamCitations: [],
  members: [],
  disableTeamMemberPreview: false,
  setActiveKey() {},
});

export const useCitationScope = () => use(CitationContext);
