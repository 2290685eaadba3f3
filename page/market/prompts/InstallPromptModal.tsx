import { SquareTerminal } from 'lucide-react';
import { PromptForwardModal } from '@/contacts/bots/PromptForwardModal';
import { currentAPIBaseURL, getCurrentSpaceId } from '../client/marketRequest';
import { buildInstallPrompt } from './skillPrompts';

export function InstallPromptModal({ skillId, onClose }: { skillId: string; onClose(): void }) {
  const spaceId = getCurrentSpaceId();
  return (
    <PromptForwardModal
      visible
      icon={<SquareTerminal size={18} />}
      kind="install"
      // Without a space the agent couldn't choose a profile. An empty prompt can be neither copied nor sent.
      prompt={spaceId && buildInstallPrompt(skillId, spaceId, currentAPIBaseURL())}
      spaceId={spaceId}
      copyTrackEvent="market_skill_install_prompt_copied"
      onClose={onClose}
    />
  );
}
