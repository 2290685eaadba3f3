import { ChevronRight, CircleAlert, CircleCheck } from 'lucide-react';
import { Spinner } from '@/framework/controls/Spinner';
import { useI18n } from '@/framework/text/I18nProvider';
import type { TextKey } from '@/framework/text/i18n';
import type { SummaryMessageProcess } from '../protocol/records';

/** A newer service may name other phases. */
const PHASES = new Map<string | undefined, TextKey>([
  ['understand', 'summary.common.agentChat.progress.understand'],
  ['retrieve', 'summary.common.agentChat.progress.retrieve'],
  ['filter', 'summary.common.agentChat.progress.filter'],
  ['distill', 'summary.common.agentChat.progress.distill'],
  ['compose', 'summary.common.agentChat.progress.compose'],
  ['reply', 'summary.common.agentChat.progress.reply'],
]);

const STATUS = {
  running: { icon: <Spinner />, text: 'summary.common.agentChat.generating' },
  failed: { icon: <CircleAlert aria-hidden />, text: 'summary.status.failed' },
  completed: { icon: <CircleCheck aria-hidden />, text: 'summary.status.completed' },
} as const;

/** How an answer comes about. It opens to all the steps. */
export function ProcessCard({ status, steps }: SummaryMessageProcess) {
  const { t } = useI18n();
  const labelOf = (phase?: string) => t(PHASES.get(phase) ?? 'summary.common.agentChat.progress.fallback');
  const { icon, text } = STATUS[status];
  const isRunning = status === 'running';
  return (
    <details className="vz-workbench-process">
      <summary>
        {icon}
        <span role={isRunning ? 'status' : undefined}>
          {t(text)} · {isRunning ? labelOf(steps.at(-1)?.phase) : t('summary.common.agentChat.viewGenerationProcess')}
        </span>
        <ChevronRight className="vz-workbench-process__chevron" aria-hidden />
      </summary>
      <ol>
        {steps.map(({ phase, count }, index) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: steps are only added
          <li key={index}>
            {labelOf(phase)}
            {count !== undefined && ` ${t('summary.common.agentPanel.processedCount', { values: { count } })}`}
          </li>
        ))}
      </ol>
    </details>
  );
}
