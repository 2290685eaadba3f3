/*
 * Opens the shared prompt dialog with a text that has an agent publish a skill package to the
 * current space. The space id is read once per render, so the prompt and the dialog's own space
 * agree.
 */
import { Bot } from 'lucide-react';
import { PromptForwardModal } from '@/contacts/bots/PromptForwardModal';
import { useI18n } from '@/framework/text/I18nProvider';
import { currentAPIBaseURL, getCurrentSpaceId } from '../client/marketRequest';
import { getBotPublishPrompt } from './skillPrompts';

export function BotPublishModal({ onClose }: { onClose(): void }) {
  const { t } = useI18n();
  const spaceId = getCurrentSpaceId();
  return (
    <PromptForwardModal
      visible
      title={t('skillMarket.botPublish.title')}
      hint={t('skillMarket.botPublish.hint')}
      icon={<Bot size={18} />}
      kind="publish"
      prompt={getBotPublishPrompt({ spaceId, apiBaseUrl: currentAPIBaseURL() })}
      spaceId={spaceId}
      copyTrackEvent="market_bot_publish_prompt_copied"
      onClose={onClose}
    />
  );
}
