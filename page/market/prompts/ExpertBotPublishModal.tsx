/*
 * Opens the shared prompt dialog for publishing an expert or a squad, or for updating one. The
 * presence of an id decides the mode, and the mode then selects the texts, the dialog's kind and
 * the prompt, so the three can't disagree.
 */
import { Bot } from 'lucide-react';
import { PromptForwardModal } from '@/contacts/bots/PromptForwardModal';
import { useI18n } from '@/framework/text/I18nProvider';
import { currentAPIBaseURL, getCurrentSpaceId } from '../client/marketRequest';
import type { ExpertKind } from '../experts/records';
import { getExpertBotPublishPrompt } from './agentPrompts';

interface ExpertBotPublishModalProps {
  kind: ExpertKind;
  /** The expert or squad to update. Without one the agent publishes a new one. */
  editingId?: string;
  onClose(): void;
}

/**
 * Dictionary keys by mode, then by kind. Both kinds share one hint for an update.
 */
const TEXTS = {
  create: {
    agent: { title: 'mcp.expert.botPublishTitleAgent', hint: 'mcp.expert.botPublishHintAgent' },
    squad: { title: 'mcp.expert.botPublishTitle', hint: 'mcp.expert.botPublishHint' },
  },
  update: {
    agent: { title: 'mcp.expert.botUpdateTitleAgent', hint: 'mcp.expert.botUpdateHint' },
    squad: { title: 'mcp.expert.botUpdateTitle', hint: 'mcp.expert.botUpdateHint' },
  },
} as const;

export function ExpertBotPublishModal({ kind, editingId, onClose }: ExpertBotPublishModalProps) {
  const { t } = useI18n();
  const spaceId = getCurrentSpaceId();
  // Only undefined means a creation. An empty id still counts as an update, and the prompt then
  // shows the kind's placeholder in its place.
  const mode = editingId === undefined ? 'create' : 'update';
  const { title, hint } = TEXTS[mode][kind];
  return (
    <PromptForwardModal
      visible
      title={t(title)}
      hint={t(hint)}
      icon={<Bot size={18} />}
      kind={mode === 'create' ? 'publish' : 'update'}
      prompt={getExpertBotPublishPrompt({ kind, mode, id: editingId, spaceId, apiBaseUrl: currentAPIBaseURL() })}
      spaceId={spaceId}
      onClose={onClose}
    />
  );
}
