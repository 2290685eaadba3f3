/*
 * Checks the two skill prompts as text: the ids and the address in their places, placeholders for
 * unusable values, and the number of lines, which reveals a lost or added line.
 */
import { expect, it } from 'vitest';
import { buildInstallPrompt, getBotPublishPrompt } from './skillPrompts';

it('names the skill, the space and the service in the install prompt', () => {
  const prompt = buildInstallPrompt('sk_1', ' acme ', 'https://api.example');
  // 8 lines of introduction, 24 from promptSteps and 3 at the end.
  expect(prompt.split('\n')).toHaveLength(35);
  expect(prompt).toContain('- Skill ID：`sk_1`');
  expect(prompt).toContain('--profile space-acme --space acme --api-base-url https://api.example\n');
});

it('puts placeholders where an id could leave its place in a command', () => {
  // Each value serves as skill id and as space id, so both placeholders are tested at once.
  for (const id of ['a`id`', 'a;b', 'a\nb', '-rf']) {
    const prompt = buildInstallPrompt(id, id, 'https://api.example');
    expect(prompt).toContain('- Skill ID：`<skill-id>`');
    expect(prompt).toContain('--profile space-<space-id> --space <space-id> ');
    expect(prompt).not.toContain(id);
  }
});

it('asks for a package in the publish prompt, which also builds without a space', () => {
  const prompt = getBotPublishPrompt();
  // 11 + 24 + 3: the request for a package makes the introduction longer.
  expect(prompt.split('\n')).toHaveLength(38);
  expect(prompt).toContain('--space <space-id> --api-base-url <api-base-url>\n');
  expect(prompt).toContain('- 可见范围：`space`');
});
