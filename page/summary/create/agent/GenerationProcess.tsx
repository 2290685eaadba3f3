/*
 * Shows the steps of a reply as a list that folds, with the time taken. It holds no state:
 * AgentChatVM supplies the process, and onToggle asks it to fold or unfold.
 */
import { ChevronDown, ChevronRight } from 'lucide-react';
import { VZButton } from '@/framework/controls/VZButton';
import { useI18n } from '@/framework/text/I18nProvider';
import { getPhaseLabel } from '../../service/labels';
import type { AgentProcess } from './AgentChatVM';
import './GenerationProcess.css';

interface GenerationProcessProps extends AgentProcess {
  onToggle(): void;
}

/** The agent's steps, which can be watched while it works and looked up afterwards. */
export function GenerationProcess({ steps, startedAt, endedAt, isExpanded, onToggle }: GenerationProcessProps) {
  const { t } = useI18n();
  // Before the first step there is nothing to unfold, so no button with a zero appears.
  if (steps.length === 0) return null;
  // From 1000 to 3600 ms gives 2.6, shown as 3s. While the reply is pending, the current time
  // stands in for the end, and the figure moves only when something renders again.
  const seconds = Math.round(((endedAt ?? Date.now()) - startedAt) / 1000);

  // A count of 0 is left out just like a missing one.
  return (
    <div className="vz-agent-process">
      <VZButton
        variant="ghost"
        size="sm"
        icon={isExpanded ? <ChevronDown /> : <ChevronRight />}
        aria-expanded={isExpanded}
        onClick={onToggle}
      >
        {`${t('summary.common.agentChat.viewGenerationProcess')} (${steps.length} ${t('summary.common.agentChat.stepsCount')})`}
      </VZButton>
      {isExpanded && (
        <>
          <ol aria-live="polite">
            {steps.map(({ phase, count }, index) => (
              // biome-ignore lint/suspicious/noArrayIndexKey: steps are only added
              <li key={index}>
                {getPhaseLabel(phase)}{' '}
                {count ? t('summary.common.agentPanel.processedCount', { values: { count } }) : undefined}
              </li>
            ))}
            {endedAt === undefined && <li>{t('summary.common.agentChat.generating')}</li>}
          </ol>
          <p>{`${t('summary.common.agentChat.generationTime')}: ${seconds}s`}</p>
        </>
      )}
    </div>
  );
}
