/*
 * Checks that fit ids come back trimmed and that everything else gives way to the placeholder.
 */
import { expect, it } from 'vitest';
import { sanitizeShellId, sanitizeShellSpaceId } from './shellSafe';

it('lets only plain ids into a shell command', () => {
  expect([' team_01 ', 'a', '1.2-b', 'x'.repeat(128)].map(sanitizeShellSpaceId)).toEqual([
    'team_01',
    'a',
    '1.2-b',
    'x'.repeat(128),
  ]);
  const refused = ['-rf', '.hidden', '..', 'a b', 'a;b', 'a`id`', 'a\nb', 'é', '', ' ', 'x'.repeat(129), undefined, 7];
  // The set folds equal results, so a single id let through would add a second member.
  expect(new Set(refused.map(sanitizeShellSpaceId))).toEqual(new Set(['<space-id>']));
  expect(sanitizeShellId('a/b', '<skill-id>')).toBe('<skill-id>');
});
