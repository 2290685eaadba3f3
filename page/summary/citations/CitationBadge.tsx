import { useMemo } from 'react';
import { Zoz } from '@/framework/analytics/zoz';
import { HoverCard } from '@/framework/controls/HoverCard';
import { useI18n } from '@/framework/text/I18nProvider';
import { personName } from '@/im/channels/channelName';
import { CHANNEL_TYPE_PERSON } from '@/imClient/channelIds';
import { useSummaryMessaging } from '../port/SummaryMessagingContext';
import type { Badge } from './badgeSteps';
import { CitationPreview, PinnedCitations } from './CitationCards';
import { useCitationScope } from './citationScope';
import { otherPerson } from './JumpLink';
import { formatGroupLabel } from './markers';

/** What a sentence rests on: one message or passage, or several. */
export function CitationBadge({ badge: { key, numbers, shownNumbers } }: { badge: Badge }) {
  const { t } = useI18n();
  const messaging = useSummaryMessaging();
  const { citations, activeKey, setActiveKey } = useCitationScope();
  const cited = useMemo(
    () =>
      numbers.flatMap((number, place) => {
        const citation = citations.find(({ index }) => index === number);
        if (!citation) return [];
        const { channel_id, channel_type, source } = citation;
        const person =
          channel_id && channel_type === CHANNEL_TYPE_PERSON && otherPerson(channel_id, messaging.getCurrentUser().uid);
        const known = person ? personName(person, source) : source;
        return { citation: { ...citation, source: known }, shownNumber: shownNumbers[place] ?? number };
      }),
    [citations, numbers, shownNumbers, messaging],
  );
  const label = `[${formatGroupLabel(shownNumbers)}]`;
  const count = { ref_count: citations.length };

  function pin(isPinned: boolean) {
    if (isPinned) Zoz.shared.track('smart_summary_reference_clicked', count);
    setActiveKey(isPinned ? key : undefined);
  }

  return (
    <HoverCard
      label={t('summary.citation.referenceTag', { values: { index: formatGroupLabel(shownNumbers) } })}
      isPinned={activeKey === key}
      onPinnedChange={pin}
      preview={<CitationPreview cited={cited} />}
      onPreview={() => Zoz.shared.track('smart_summary_reference_hovered', count)}
      trigger={(attributes) => (
        <sup className="vz-citation">
          <button type="button" {...attributes}>
            {label}
          </button>
        </sup>
      )}
    >
      <PinnedCitations cited={cited} onLeave={() => setActiveKey(undefined)} />
    </HoverCard>
  );
}
