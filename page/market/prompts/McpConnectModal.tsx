/*
 * Opens the shared prompt dialog with a text that has an agent connect one MCP server. An empty
 * server id gives an empty prompt, while an empty space id still gives a text, with a placeholder.
 */
import { Plug } from 'lucide-react';
import { PromptForwardModal } from '@/contacts/bots/PromptForwardModal';
import { currentAPIBaseURL, getCurrentSpaceId } from '../client/marketRequest';
import { buildMcpConnectPrompt } from './agentPrompts';

export function McpConnectModal({ mcpId, onClose }: { mcpId: string; onClose(): void }) {
  const spaceId = getCurrentSpaceId();
  return (
    <PromptForwardModal
      visible
      icon={<Plug size={18} />}
      prompt={mcpId && buildMcpConnectPrompt({ mcpId, spaceId, apiBaseUrl: currentAPIBaseURL() })}
      spaceId={spaceId}
      copyTrackEvent="market_mcp_connect_prompt_copied"
      onClose={onClose}
    />
  );
}
