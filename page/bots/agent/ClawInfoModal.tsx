import { Clock } from 'lucide-react';
import { EmptyState } from '@/framework/controls/EmptyState';
import { Skeleton } from '@/framework/controls/Skeleton';
import { Tabs } from '@/framework/controls/Tabs';
import { Tooltip } from '@/framework/controls/Tooltip';
import { VZModal } from '@/framework/controls/VZModal';
import { useI18n } from '@/framework/text/I18nProvider';
import { useViewModel } from '@/framework/viewModel/useViewModel';
import { textOf } from '@/imClient/contents';
import { isJsonObject, type JsonObject } from '@/imClient/frames';
import { recordOf } from '@/messages/payload';
import { formatDateTime, getRelativeTime, getReportFreshness, MISSING } from './agentRules';
import { ClawCoreFilesTab } from './ClawCoreFilesTab';
import { ClawInfoVM } from './ClawInfoVM';
import { ClawOverviewTab } from './ClawOverviewTab';
import { ClawSessionsTab } from './ClawSessionsTab';
import './ClawInfoModal.css';

const TAB_TEXTS = { overview: 'overview', session: 'sessionInfo', files: 'coreFiles' } as const;

interface ClawInfoModalProps {
  botId: string;
  botName: string;
  onClose(): void;
}

/** The machine, the sessions and the files of a bot's agent. Open for as long as it is mounted. */
export function ClawInfoModal({ botId, botName, onClose }: ClawInfoModalProps) {
  const { t } = useI18n();
  const vm = useViewModel(() => new ClawInfoVM(botId));
  const title = botName || textOf(recordOf(vm.card?.runtime_info).gateway_name) || t('base.claw.loading');
  const labelOf = (tab: ClawInfoVM['tab']) => t(`base.claw.tabs.${TAB_TEXTS[tab]}`);
  const tabs = (['overview', 'session', 'files'] as const).map((value) => ({ value, label: labelOf(value) }));

  return (
    <VZModal visible size="full" className="vz-claw" title={title} onCancel={onClose}>
      <MetaLine card={vm.card} />
      <Tabs className="vz-claw__tabs" ariaLabel={title} tabs={tabs} value={vm.tab} onSelect={vm.selectTab} />
      <div key={vm.tab} className="vz-claw__panel" role="tabpanel" aria-label={labelOf(vm.tab)}>
        <Panel vm={vm} botId={botId} botName={botName || t('base.claw.unknownBot')} />
      </div>
    </VZModal>
  );
}

function Panel({ vm, ...bot }: { vm: ClawInfoVM; botId: string; botName: string }) {
  const { t } = useI18n();
  const { tab, card, failure } = vm;
  if (!card && !failure) return <Skeleton className="vz-claw__page" label={t('base.claw.loading')} face={0} rows={4} />;
  if (tab === 'files') return <ClawCoreFilesTab vm={vm} />;
  if (tab === 'session') return card ? <ClawSessionsTab card={card} {...bot} /> : <EmptyState error title={failure} />;
  const runtime = card?.runtime_info;
  return isJsonObject(runtime) ? (
    <ClawOverviewTab runtime={runtime} />
  ) : (
    <EmptyState error title={t('base.claw.loadFailed')} />
  );
}

/** Without a card it only keeps its place: "Closed" would be a guess. */
function MetaLine({ card }: { card: JsonObject | undefined }) {
  const { t } = useI18n();
  const runtime = recordOf(card?.runtime_info);
  const { process_status: process } = runtime;
  const status = process === 'running' || process === 'idle' ? process : 'closed';
  const reportedAt = card?.last_report_at;
  return (
    <p className="vz-claw__meta" style={card ? undefined : { visibility: 'hidden' }}>
      <span>
        {t('base.claw.gatewayLabel')} {textOf(runtime.gateway_name) || MISSING}
      </span>
      <Dot />
      <span>ID: {textOf(runtime.claw_id) || MISSING}</span>
      <Dot />
      <span className={`vz-claw__status vz-claw__status--${status}`}>{t(`base.claw.status.${status}`)}</span>
      {Boolean(reportedAt) && (
        <>
          <Dot />
          <Tooltip
            placement="bottom"
            content={t('base.claw.reportedAt', { values: { time: getRelativeTime(reportedAt) } })}
          >
            <span className={`vz-claw__report vz-claw__report--${getReportFreshness(reportedAt)}`}>
              <Clock size={14} />
              {formatDateTime(reportedAt)}
            </span>
          </Tooltip>
        </>
      )}
    </p>
  );
}

function Dot() {
  return <span aria-hidden>·</span>;
}
