import { useMemo, useState } from 'react';
import type { Components } from 'react-markdown';
import { IsStreaming } from '@/framework/markdown/CodeBlock';
import { useI18n } from '@/framework/text/I18nProvider';
import { splitIntoSections } from '@/messages/markdown/sections';
import { useDrawnSections } from '@/preview/markdown/MarkdownDocument';
import { cutIntoSections } from '@/preview/markdown/outline';
import type { SummaryCitation, SummaryMember, SummaryTeamCitation } from '../service/records';
import { BADGE_TAG } from './badgeSteps';
import { CitationBadge } from './CitationBadge';
import { CitationContext } from './citationScope';
import { SummaryMarkdown } from './SummaryMarkdown';
import { TeamCitationBadge } from './TeamCitationBadge';
import './citations.css';

interface CitationTextProps {
  /** Markdown with markers. */
  content: string;
  citations?: readonly SummaryCitation[];
  teamCitations?: readonly SummaryTeamCitation[];
  members?: readonly SummaryMember[];
  /** Leaves the markers of messages as they are written. */
  hidePlainCitations?: boolean;
  /** A member's card gives only the name. */
  disableTeamMemberPreview?: boolean;
  /** The text is still arriving, so only its end is parsed again. Its markers stay text. */
  isStreaming?: boolean;
}

const NONE: never[] = [];

/** The text of a summary, with a badge for each marker of what it rests on. */
export function CitationText({
  content,
  citations = NONE,
  teamCitations = NONE,
  members = NONE,
  hidePlainCitations = false,
  disableTeamMemberPreview = false,
  isStreaming = false,
}: CitationTextProps) {
  const { t } = useI18n();
  const [activeKey, setActiveKey] = useState<string>();
  const scope = useMemo(
    () => ({ citations, teamCitations, members, disableTeamMemberPreview, activeKey, setActiveKey }),
    [citations, teamCitations, members, disableTeamMemberPreview, activeKey],
  );
  const text = content.trim();
  if (!text) return <p className="summary-content-empty">{t('summary.content.empty')}</p>;
  return (
    <CitationContext value={scope}>
      <div className="vz-markdown summary-content-markdown">
        {isStreaming ? (
          <ArrivingText text={text} />
        ) : (
          <WholeText
            text={text}
            numbers={hidePlainCitations ? '' : citations.map(({ index }) => index).join()}
            hasMembers={teamCitations.length > 0}
          />
        )}
      </div>
    </CitationContext>
  );
}

function ArrivingText({ text }: { text: string }) {
  return (
    <IsStreaming value>
      {splitIntoSections(text).map((section, place) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: a text grows at its end only
        <SummaryMarkdown key={place} text={section} />
      ))}
    </IsStreaming>
  );
}

/** A long text shows its beginning at once, and the rest bit by bit. */
function WholeText({ text, numbers, hasMembers }: { text: string; numbers: string; hasMembers: boolean }) {
  const sections = useMemo(() => cutIntoSections(text), [text]);
  // biome-ignore lint/correctness/useExhaustiveDependencies: another text counts its badges anew
  const badges = useMemo(
    () => ({ citations: new Set(numbers ? numbers.split(',').map(Number) : []), hasMembers, shown: new Map() }),
    [text, numbers, hasMembers],
  );
  return useDrawnSections(sections).map((section, place) => (
    // biome-ignore lint/suspicious/noArrayIndexKey: the sections of a text never change their order
    <SummaryMarkdown key={place} text={section.text} badges={badges} section={place} elements={BADGES} />
  ));
}

const BADGES: Components = {
  [BADGE_TAG]({ node }) {
    const badge = node?.data?.badge;
    if (!badge) return null;
    return badge.kind === 'cited' ? <CitationBadge badge={badge} /> : <TeamCitationBadge badge={badge} />;
  },
};
