import { APIClient } from '@/framework/rest/apiClient';
import { apiPath } from '@/framework/rest/apiPath';
import { textOf } from '@/imClient/contents';
import type { JsonObject } from '@/imClient/frames';
import { recordOf } from '@/messages/payload';

/** The service has answered, but with a failure in the envelope. Its message can be shown. */
export class AgentCardFailure extends Error {}

async function fetchData(path: string, failureText: string): Promise<JsonObject> {
  const { code, message, data } = recordOf(await APIClient.shared.get(path));
  if (code !== 0) throw new AgentCardFailure(textOf(message) || failureText);
  return recordOf(data);
}

/** What the agent behind a bot has reported. The agent writes it, so any field may be missing. */
export const AgentCardService = {
  async getAgentCard(botId: string): Promise<JsonObject> {
    return fetchData(apiPath`agent-cards/${botId}`, 'Failed to fetch agent card');
  },

  async getFileData(botId: string, name: string): Promise<JsonObject> {
    return fetchData(apiPath`agent-cards/${botId}/files/${name}`, 'Failed to fetch file content');
  },

  async getReportStatus(botId: string): Promise<boolean> {
    const { reported } = await fetchData(apiPath`agent-cards/${botId}/report-status`, 'Failed to fetch report status');
    return Boolean(reported);
  },
};
