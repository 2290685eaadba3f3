// biome-ignore-all lint/suspicious/noTemplateCurlyInString: the agents read these as placeholders
import { expect, it } from 'vitest';
import { buildMcpConnectPrompt, getExpertBotPublishPrompt, getMcpBotPublishPrompt } from './agentPrompts';

/**
 * The blanks around the space id are deliberate: it must reach the commands as plain acme.
 */
const scope = { spaceId: ' acme ', apiBaseUrl: 'https://api.example' };
const login = '--profile space-acme --space acme --api-base-url https://api.example\n';

it('has an agent publish a connector only after a probe and the agreed reply', () => {
  const prompt = getMcpBotPublishPrompt(scope);
  expect(prompt).toContain(login);
  // One fragment of each stage, in the order in which the agent must go through them.
  const steps = [
    '--plugin-type connector',
    'mcp probe --data @connection.json',
    '“确认上架”',
    'plugin get --plugin-id',
  ];
  const places = steps.map((step) => prompt.indexOf(step));
  // A missing fragment has index -1 and is filtered out of the expected list, so this comparison
  // fails for an absent step as well as for a wrong order.
  expect(places).toEqual(places.filter((place) => place > 0).sort((a, b) => a - b));
  expect(prompt).toContain('`X-Api-Secret` 写成 `${X_API_SECRET}`');
  expect(getMcpBotPublishPrompt()).toContain('--space <space-id> --api-base-url <api-base-url>\n');
});

// Line break, separator, dots alone, leading dash, 129 characters, nothing: each must give way to
// the placeholder.
it.each(['a\n`id`', 'a;b', '..', '-rf', 'a'.repeat(129), ''])('lets %j into no command', (id) => {
  expect(buildMcpConnectPrompt({ mcpId: id, ...scope })).toContain('- MCP ID：`<mcp-id>`\n');
  expect(getMcpBotPublishPrompt({ spaceId: id })).toContain('--profile space-<space-id> --space <space-id> ');
  const squad = getExpertBotPublishPrompt({ kind: 'squad', mode: 'update', id, ...scope });
  // Two matches, because an update reads the record before the change and again after it.
  expect(squad.match(/--plugin-id \S+/g)).toEqual(['--plugin-id <squad-id>', '--plugin-id <squad-id>']);
});

it('updates what is there and asks to confirm an update, but a creation knows no id yet', () => {
  const expert = { kind: 'agent', id: 'coach', ...scope } as const;
  const update = getExpertBotPublishPrompt({ ...expert, mode: 'update' });
  expect(update).toContain('- 专家 ID：`coach`\n');
  expect(update).toContain('“确认更新”');
  expect(update.match(/--plugin-id \S+/g)).toEqual(['--plugin-id coach', '--plugin-id coach']);

  // The id is passed here too, so this shows that a creation ignores it.
  const creation = getExpertBotPublishPrompt({ ...expert, mode: 'create' });
  expect(creation).not.toContain('coach');
  expect(creation).toContain('“确认上架”');
  expect(creation.match(/--plugin-id \S+/g)).toEqual(['--plugin-id <plugin-id>']);
});
