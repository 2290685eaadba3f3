/*
 * Draws a [P…] marker as a button whose card shows the participant and the report they handed in.
 * The badge brings the number, and the scope supplies the matching team citation, the members'
 * reports and the one pinned key. MemberReport then shows either the report or a hint on why there
 * is none.
 */
import { HoverCard } from '@/framework/controls/HoverCard';
import { useI18n } from '@/framework/text/I18nProvider';
import type { Badge } from './badgeSteps';
import { MessageAvatar } from './CitationCards';
import { useCitationScope } from './citationScope';
import { usePersonName } from './PersonName';
import { SummaryMarkdown } from './SummaryMarkdown';
import { stripCitationMarkers } from './stripMarkers';

/** Whose report a sentence of a team summary rests on. */
export function TeamCitationBadge({ badge: { key, numbers } }: { badge: Badge }) {
  const { t } = useI18n();
  const { teamCitations, activeKey, setActiveKey } = useCitationScope();
  const label = `[P${numbers[0]}]`;
  const member = teamCitations.find(({ index }) => index === numbers[0]);
  // This hook has to run before the early return below, so it also takes an unknown member's
  // undefined uid.
  const name = usePersonName(member?.user_id, member?.user_name);
  if (!member) return <sup className="vz-citation">{label}</sup>;

  const title = t('summary.citation.member', { values: { name } });
  return (
    <HoverCard
      label={title}
      isPinned={activeKey === key}
      onPinnedChange={(isPinned) => setActiveKey(isPinned ? key : undefined)}
      trigger={(attributes) => (
        <sup className="vz-citation">
          <button type="button" {...attributes}>
            {label}
          </button>
        </sup>
      )}
    >
      <div className="vz-citation-card__sender">
        <MessageAvatar name={name} uid={member.user_id} />
        <b>{title}</b>
      </div>
      <MemberReport uid={member.user_id} name={name} />
    </HoverCard>
  );
}

function MemberReport({ uid, name }: { uid: string; name: string }) {
  const { t } = useI18n();
  const { members, disableTeamMemberPreview } = useCitationScope();
  if (disableTeamMemberPreview) return null;
  // A uid that isn't among the members leaves both fields undefined and ends at the waiting hint.
  const { content, status } = members.find(({ user_id }) => user_id === uid) ?? {};
  if (content?.trim()) {
    return (
      <div className="vz-markdown vz-citation-card__report">
        <SummaryMarkdown text={stripCitationMarkers(content.trim(), { closeGaps: true })} />
      </div>
    );
  }
  const hint =
    status === 'declined' ? t('summary.confirmPage.declined') : t('summary.detail.waitingSubmit', { values: { name } });
  return <p className="vz-citation-card__hint">{hint}</p>;
}
