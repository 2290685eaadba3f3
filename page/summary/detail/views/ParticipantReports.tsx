/*
 * Lists the reports of a multi-person summary in one section: those handed in, then the user's own
 * pending row, then the people still waited for, then those who declined. sortReports puts the
 * members into these groups, and the submitted ones are split by user id into the user's own
 * report, which may be edited, and those of others, which lose their citation markers. Both kinds
 * go through Report, which folds a long text and hands the part to show back to a draw callback,
 * so folding knows nothing of citations. While the user edits their own report, the editor takes
 * the place of its row.
 */
import { Clock, X } from 'lucide-react';
import { type ReactNode, useMemo, useState } from 'react';
import { VZButton } from '@/framework/controls/VZButton';
import { cutText } from '@/framework/format/cutText';
import { useI18n } from '@/framework/text/I18nProvider';
import { CitationText } from '../../citations/CitationText';
import { PersonName, usePersonName } from '../../citations/PersonName';
import { stripCitationMarkers } from '../../citations/stripMarkers';
import { type SummaryMember, TaskStatus } from '../../service/records';
import { formatDate } from '../../service/times';
import { useDetail } from '../detailContext';
import { SummaryEditor } from '../editing/SummaryEditor';
import { canRevealPersonalContent, isMultiCollab, refinedContent, sortReports } from '../model/detailRules';
import { SubmitButton } from './TeamButtons';

/**
 * Compared with the length of the text that Report receives: for others that is after the citation
 * markers are gone, for the user's own report the content as it stands.
 */
const FOLDED_LENGTH = 100;

/** The reports of a team, and who still has to hand in theirs. */
export function ParticipantReports() {
  const { t } = useI18n();
  const { state } = useDetail();
  // Whoever is left alone finds the text that they edit under "My summary".
  if (!isMultiCollab(state) || (state.members.length < 2 && !state.edit)) return null;
  // No hook may be called from here on: the return above can end the render early, and React needs
  // the same hooks in the same order each time.
  const { submitted, hasOwnRow, waiting, declined } = sortReports(state);
  return (
    <section>
      <h3>{t('summary.detail.participantReports')}</h3>
      {submitted.map((member) =>
        member.user_id === state.uid ? (
          <OwnReport key={member.user_id} member={member} />
        ) : (
          <OthersReport key={member.user_id} member={member} />
        ),
      )}
      {hasOwnRow && <PendingReport />}
      {waiting.map((member) => (
        <WaitingFor key={member.user_id} member={member} />
      ))}
      {declined.map(({ user_id, user_name }) => (
        <p key={user_id} className="vz-summary-detail__missing">
          <X size={16} />
          <PersonName uid={user_id} recorded={user_name} /> · {t('summary.confirmPage.declined')}
        </p>
      ))}
    </section>
  );
}

/**
 * A component of its own because the name comes from a hook, which can't be called inside the map
 * above. The name is needed as a value within a translated sentence, where the rows of those who
 * declined can use the PersonName element.
 */
function WaitingFor({ member: { user_id, user_name } }: { member: SummaryMember }) {
  const { t } = useI18n();
  const name = usePersonName(user_id, user_name);
  return (
    <p className="vz-summary-detail__missing">
      <Clock size={16} />
      {t('summary.detail.waitingSubmit', { values: { name } })}
    </p>
  );
}

function OwnReport({ member }: { member: SummaryMember }) {
  const { t } = useI18n();
  const { state, actions } = useDetail();
  const { detail, edit, personalResult } = state;
  const growing = refinedContent(state, 'personal');
  // Only an edit of the target 'report' brings the editor here. An edit of another target leaves
  // the text in view, but canEdit below turns false and the button goes.
  if (edit?.target === 'report')
    return <Edited name={<PersonName uid={member.user_id} recorded={member.user_name} />} />;
  // An edit begins from the report as the user's own record has it.
  const canEdit =
    !edit && personalResult && detail?.permissions?.can_edit_personal && detail.status === TaskStatus.COMPLETED;
  // A refinement that has only begun may have an empty text. `??` keeps that empty string instead
  // of falling back to the stored report, and isStreaming compares with undefined for the same
  // reason. The growing text is folded like any other once it is too long.
  return (
    <Report
      member={member}
      text={growing ?? member.content ?? ''}
      draw={(text) => <CitationText content={text} citations={member.citations} isStreaming={growing !== undefined} />}
      action={
        canEdit && (
          <VZButton size="sm" variant="ghost" onClick={() => actions.editing.start('report')}>
            {t('summary.detail.editMyReport')}
          </VZButton>
        )
      }
    />
  );
}

/** What somebody else's report cites is theirs to see. */
function OthersReport({ member }: { member: SummaryMember }) {
  // The markers go before Report measures and cuts the text, so they don't count towards the fold
  // and the cut can't fall inside one.
  const text = useMemo(() => stripCitationMarkers(member.content ?? '', { closeGaps: true }), [member.content]);
  // A cut text is drawn as a plain paragraph, so any formatting marks in it show as typed. The
  // whole text goes to CitationText, with no citations passed.
  const draw = (shown: string, isWhole: boolean) => (isWhole ? <CitationText content={shown} /> : <p>{shown}</p>);
  return <Report member={member} text={text} draw={draw} />;
}

interface ReportProps {
  member: SummaryMember;
  text: string;
  /**
   * Gets either the full text or the cut one with '...' after it, and isWhole tells which.
   * OwnReport ignores the flag, OthersReport draws the two differently.
   */
  draw(text: string, isWhole: boolean): ReactNode;
  action?: ReactNode;
}

/** A long one is folded until it is asked for. */
function Report({ member: { user_id, user_name, submitted_at }, text, draw, action }: ReportProps) {
  const { t } = useI18n();
  // Held by each row, so one report can be open while the others are folded. It is lost when the
  // row unmounts: after an edit, the user's own report is folded again.
  const [isExpanded, setExpanded] = useState(false);
  const isLong = text.length > FOLDED_LENGTH;
  // A short text is whole whatever isExpanded says. With 100 characters isLong is false and there
  // is no toggle; with 101 isLong is true, and isWhole stays false until the user expands it.
  const isWhole = !isLong || isExpanded;
  const toggle = () => setExpanded(!isExpanded);
  const title = `${usePersonName(user_id, user_name)} · ${formatDate(submitted_at)}`;
  return (
    <article className="vz-summary-detail__report">
      <div className="vz-summary-detail__head">
        {isLong ? (
          <button type="button" className="vz-summary-detail__fold" aria-expanded={isExpanded} onClick={toggle}>
            {title}
          </button>
        ) : (
          <b>{title}</b>
        )}
        {action}
      </div>
      {draw(isWhole ? text : `${cutText(text, FOLDED_LENGTH)}...`, isWhole)}
      {isLong && (
        <button type="button" className="vz-link" onClick={toggle}>
          {t(isExpanded ? 'summary.detail.collapse' : 'summary.detail.expandAll')}
        </button>
      )}
    </article>
  );
}

/** The user's own report before the team has it. */
function PendingReport() {
  const { t } = useI18n();
  const { state, actions } = useDetail();
  const { edit, personalResult } = state;
  const name = t('summary.detail.mySubmitRowName');
  // Any edit brings the editor here, whatever its target, unlike in OwnReport.
  if (edit) return <Edited name={name} />;
  const growing = refinedContent(state, 'personal');
  // The growing text wins over the stored one even while it is empty; the row then shows no text
  // until the first piece arrives.
  const content = growing ?? personalResult?.content;
  // The head doesn't depend on the text: Edit stays even while canRevealPersonalContent holds the
  // content back, and SubmitButton hides or disables itself by its own rules.
  return (
    <article className="vz-summary-detail__report">
      <div className="vz-summary-detail__head">
        <b>{name}</b>
        <VZButton size="sm" variant="ghost" onClick={() => actions.editing.start('draft')}>
          {t('summary.common.edit')}
        </VZButton>
        <SubmitButton />
      </div>
      {content && canRevealPersonalContent(state) && (
        <CitationText content={content} citations={personalResult?.citations} isStreaming={growing !== undefined} />
      )}
    </article>
  );
}

/**
 * The editor gets no props, so the name is all that the two callers choose. What is being edited
 * was settled when the edit was started, as 'report' or as 'draft'.
 */
function Edited({ name }: { name: ReactNode }) {
  return (
    <article className="vz-summary-detail__report">
      <b>{name}</b>
      <SummaryEditor />
    </article>
  );
}
