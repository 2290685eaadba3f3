/*
 * Draws a foldable summary line with the state's icon and text above an ordered list of steps; the
 * line ends with the newest step's phase while the answer is running, and with a hint to view the
 * process otherwise.
 */
import { ChevronRight, CircleAlert, CircleCheck } from 'lucide-react';
import { Spinner } from '@/framework/controls/Spinner';
import { useI18n } from '@/framework/text/I18nProvider';
import { getPhaseLabel } from '../../service/labels';
import type { SummaryMessageProcess } from '../protocol/records';

/**
 * The icons are elements made once at load and shared by the cards. `status` indexes this table
 * directly, so a new state needs an entry here.
 */
const STATUS = {
  running: { icon: <Spinner />, text: 'summary.common.agentChat.generating' },
  failed: { icon: <CircleAlert aria-hidden />, text: 'summary.status.failed' },
  completed: { icon: <CircleCheck aria-hidden />, text: 'summary.status.completed' },
} as const;

/** How an answer comes about. It opens to all the steps. */
export function ProcessCard({ status, steps }: SummaryMessageProcess) {
  const { t } = useI18n();
  const { icon, text } = STATUS[status];
  // Only a running card gets the status role, which lets screen readers announce a changed phase.
  // Before the first step, getPhaseLabel is given undefined.
  const isRunning = status === 'running';
  return (
    <details className="vz-workbench-process">
      <summary>
        {icon}
        <span role={isRunning ? 'status' : undefined}>
          {t(text)} ·{' '}
          {isRunning ? getPhaseLabel(steps.at(-1)?.phase) : t('summary.common.agentChat.viewGenerationProcess')}
        </span>
        <ChevronRight className="vz-workbench-process__chevron" aria-hidden />
      </summary>
      <ol>
        {steps.map(({ phase, count }, index) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: steps are only added
          <li key={index}>
            {getPhaseLabel(phase)}
            {count !== undefined && ` ${t('summary.common.agentPanel.processedCount', { values: { count } })}`}
          </li>
        ))}
      </ol>
    </details>
  );
}
