import { expect, it, vi } from 'vitest';
import { parseForeignHtml } from './foreignHtml';

it.each([
  ['a tag that never ends', `<p ${'a="b" '.repeat(2_000_000)}`],
  ['more tags than a mail has', '<ul><li>'.repeat(300_000)],
])('reads what stands before %s', (_name, rest) => {
  // The browser's own parser isn't what is tried here.
  vi.stubGlobal(
    'DOMParser',
    class {
      parseFromString = (html: string) => html;
    },
  );
  const paired = String(parseForeignHtml(`<p>Dear customer</p>${rest}`));
  expect(paired).toMatch(/^<body><p>Dear customer<\/p>/);
  expect(paired.match(/<li>/g)?.length ?? 0).toBeLessThan(100_000);
});
