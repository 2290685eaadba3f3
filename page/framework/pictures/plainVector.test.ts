import { drawGroupAvatar } from '@shared/groupAvatar';
import { expect, it } from 'vitest';
import { isPlainVector } from './plainVector';

it('takes the drawn avatars, and no drawing whose parts can repeat each other', () => {
  const plain = [drawGroupAvatar({ avatarText: '<b>' }, 56), '<?xml version="1.0"?>\n<!-- a --><s:svg/>'];
  const inside = ['<use href="#a"/>', '<s:Pattern id="a"/>', '<mask id="a"/>', '<image href="a"/>', ' '.repeat(20_000)];
  const others = [...inside.map((part) => `<svg>${part}</svg>`), '<!DOCTYPE svg [<!ENTITY a "b">]><svg/>', '<p/>', ''];
  expect([...plain, ...others].filter(isPlainVector)).toEqual(plain);
});
