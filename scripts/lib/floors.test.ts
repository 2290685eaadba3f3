/*
 * Checks the import rule on one-file samples held in memory, and the folder order in the
 * documentation against the list in use.
 */
import { readFileSync } from 'node:fs';
import { expect, test } from 'vitest';
import { FLOORS, findUpwardImports } from './floors.js';

// Each row holds a path, its text and the expected number of faults. The empty `stranger` file
// still counts one, since its folder is not in FLOORS.
test.each([
  ['im/a.ts', "import { x } from '@/chat/x';", 1],
  ['im/a.ts', "import type { X } from '../chat/x';", 1],
  ['im/a.ts', "lateCode(() => import('@/app/x'));", 1],
  ['im/a.ts', "export { x } from '@/base/x';\nimport '../messages/x.css';", 2],
  ['im/a.ts', "declare module '@/chat/x' {}", 1],
  ['imClient/a.ts', "import { x } from '@shared/channels';", 1],
  ['stranger/a.ts', '', 1],
  ['chat/list/a.ts', "import '../x';\nimport '@/im/x';\nimport 'react';\nimport '@shared/channels';", 0],
])('%s with %j has %i faults', (path, text, count) => {
  expect(findUpwardImports({ [path]: text })).toHaveLength(count);
});

test('the way through the code shows the floors as they are checked', () => {
  expect(readFileSync('docs/architecture.md', 'utf8')).toContain(FLOORS.map((floor) => `\`${floor}\``).join(' < '));
});
