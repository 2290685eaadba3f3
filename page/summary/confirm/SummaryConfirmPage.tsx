/*
 * Shows an invitation to a team summary and lets the user accept it with chosen sources or turn it
 * down. The page component creates a ConfirmVM, picks between skeleton, error notice and content
 * from its state, and decides where the user goes next. Invitation draws the content and hands
 * choices and presses back to the view model, except that declining goes through the page, which
 * has to leave afterwards. ParticipantRow draws one person's status.
 */
import { ArrowLeft, CircleCheck, CircleX, Clock } from 'lucide-react';
import { useRef } from 'react';
import { ZERuv } from '@/framework/app/ZERuv';
import { IconButton } from '@/framework/controls/IconButton';
import { MenuColumn } from '@/framework/controls/MenuColumn';
import { Notice } from '@/framework/controls/Notice';
import { Skeleton } from '@/framework/controls/Skeleton';
import { Tag } from '@/framework/controls/Tag';
import { useFocusRescue } from '@/framework/controls/useFocusRescue';
import { VZButton } from '@/framework/controls/VZButton';
import { useI18n } from '@/framework/text/I18nProvider';
import { useViewModel } from '@/framework/viewModel/useViewModel';
import { usePersonName } from '../citations/PersonName';
import { useSpaceLeft } from '../detail/useSpaceLeft';
import { openSummaryTask } from '../pages/rightPane';
import { SourceSelector } from '../selectors/SourceSelector';
import { getParticipantStatusLabel, getParticipantTone } from '../service/labels';
import { ParticipantStatus, type SummaryParticipant, type SummaryTaskId } from '../service/records';
import { formatDate } from '../service/times';
import { ConfirmVM } from './ConfirmVM';
import './SummaryConfirmPage.css';

export interface SummaryConfirmPageProps {
  taskId: SummaryTaskId;
  /**
   * Without it the back button empties the left route and opens the task itself.
   */
  onBack?(): void;
  onDeclined?(): void;
}

/** Where an invited person says with which chats they take part in a team summary. */
export function SummaryConfirmPage({
  taskId,
  onBack,
  onDeclined = () => ZERuv.routeLeft.popToRoot(),
}: SummaryConfirmPageProps) {
  const { t } = useI18n();
  const vm = useViewModel(() => new ConfirmVM(taskId));
  useSpaceLeft(() => ZERuv.routeLeft.popToRoot());

  /** Whoever opened the page by its address hasn't seen the task yet. */
  function goToTask() {
    ZERuv.routeLeft.popToRoot();
    openSummaryTask(taskId);
  }

  async function decline() {
    // False comes back when sending failed, when another answer was under way or when the page has
    // closed; in these cases the user isn't moved elsewhere.
    if (await vm.decline()) onDeclined();
  }

  // Whoever has answered has nothing more to press below.
  const backButton = useRef<HTMLButtonElement>(null);
  const area = useFocusRescue(backButton);
  const back = (
    <IconButton
      ref={backButton}
      icon={<ArrowLeft />}
      label={t('summary.chatSummary.back')}
      onClick={onBack ?? goToTask}
    />
  );
  // The view model asks for its failure text with this same key, so vm.error can equal the
  // heading. The paragraph below it appears only when it says something more.
  const failed = t('summary.common.loadingFailed');
  const retry = (
    <VZButton size="sm" onClick={vm.load}>
      {t('summary.common.retry')}
    </VZButton>
  );
  // The skeleton needs loading without a detail, so a later load keeps the invitation on screen.
  // An error hides the invitation even while a detail is held; retry clears the error first, which
  // brings the invitation back while the load still runs.
  return (
    <MenuColumn icon={back} title={t('summary.confirmPage.title')}>
      <div ref={area} className="vz-summary-confirm">
        {vm.isLoading && !vm.detail && <Skeleton label={t('summary.common.loading')} face={0} />}
        {vm.error && (
          <Notice tone="warning" action={retry}>
            <b>{failed}</b>
            {vm.error !== failed && <p>{vm.error}</p>}
          </Notice>
        )}
        {vm.detail && !vm.error && <Invitation vm={vm} onDecline={() => void decline()} />}
      </div>
    </MenuColumn>
  );
}

/**
 * The participants are listed for everyone, while the period, the source selector and both buttons
 * depend on isInvited. Once a confirmation has been loaded back and the user no longer counts as
 * invited, these parts go and the list stays. Both buttons show the one isSubmitting, because
 * either answer blocks the other; only confirming needs at least one source.
 */
function Invitation({ vm, onDecline }: { vm: ConfirmVM; onDecline(): void }) {
  const { t } = useI18n();
  const { detail, participants, sources, isSubmitting, isInvited } = vm;
  return (
    <>
      {isInvited && (
        <>
          <section>
            <h2>{t('summary.confirmPage.inviteTitle')}</h2>
            <p>
              {t('summary.confirmPage.timeRange')}
              <time>{formatDate(detail?.time_range_start)}</time> ~ <time>{formatDate(detail?.time_range_end)}</time>
            </p>
          </section>
          <section>
            <h2>{t('summary.confirmPage.sourcePrompt')}</h2>
            <SourceSelector value={sources} onChange={vm.choose} />
          </section>
        </>
      )}
      <section>
        <h2>{t('summary.participant.statusTitleWithColon')}</h2>
        <ul className="vz-summary-confirm__people">
          {participants.map((participant) => (
            <ParticipantRow key={participant.user_id} participant={participant} />
          ))}
        </ul>
      </section>
      {isInvited && (
        <footer>
          <VZButton variant="ghost" danger loading={isSubmitting} onClick={onDecline}>
            {t('summary.action.reject')}
          </VZButton>
          <VZButton
            variant="primary"
            loading={isSubmitting}
            disabled={sources.length === 0}
            onClick={() => void vm.confirm()}
          >
            {t('summary.confirmPage.submit')}
          </VZButton>
        </footer>
      )}
    </>
  );
}

/**
 * Looked up by status; ParticipantRow falls back to the clock for a status that has no entry here.
 */
const ICONS = {
  [ParticipantStatus.PENDING]: Clock,
  [ParticipantStatus.CONFIRMED]: CircleCheck,
  [ParticipantStatus.DECLINED]: CircleX,
};

function ParticipantRow({ participant }: { participant: SummaryParticipant }) {
  const { t } = useI18n();
  // A status left out counts as pending, for the icon as well as for the tag's label and tone.
  const { user_id: id, user_name, status = ParticipantStatus.PENDING, confirmed_at } = participant;
  const Icon = ICONS[status] ?? Clock;
  // If this comes out empty, the row shows a general text that contains the user's id, so no row
  // is nameless.
  const name = usePersonName(id, user_name);
  return (
    <li>
      <Icon size={16} aria-hidden />
      <span>{name || t('summary.common.userFallback', { values: { id } })}</span>
      {confirmed_at && <time>{formatDate(confirmed_at)}</time>}
      <Tag tone={getParticipantTone(status)}>{getParticipantStatusLabel(status)}</Tag>
    </li>
  );
}
