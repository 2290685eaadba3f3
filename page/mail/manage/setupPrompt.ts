import { sanitizeShellSpaceId } from '@/framework/format/shellSafe';
import { t } from '@/framework/text/i18n';

/** For agents with the mail plugin, or for all that can use a terminal. */
export type SetupMethod = 'openclaw' | 'cli';

const PROMPTS = { openclaw: 'mail.agentMailboxes.setupPrompt', cli: 'mail.agentMailboxes.cliSetupPrompt' } as const;

const SAFE_ADDRESS = /^[A-Za-z0-9][\w.+-]*@[\w.+-]+$/;

/** What the user hands to an agent. It runs the commands, so nothing in them may end one and begin another. */
export function setupPrompt(method: SetupMethod, address: string, spaceId: string): string {
  const safeAddress = SAFE_ADDRESS.test(address) ? address : '<mailbox-address>';
  return t(PROMPTS[method], { values: { address: safeAddress, spaceId: sanitizeShellSpaceId(spaceId) } });
}
