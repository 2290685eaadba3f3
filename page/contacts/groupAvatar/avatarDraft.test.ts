/*
 * Pins how the avatar editor turns stored values and typed input into a change to send or a draft
 * to keep. The cases share two fixtures that differ only in whether an uploaded picture covers the
 * stored text and colour.
 */
import { expect, it } from 'vitest';
import { customAvatarChange, draftOf, type GroupAvatarValues, parseAvatarColorIndex, withForm } from './avatarDraft';

const stored: GroupAvatarValues = {
  groupName: 'Crew',
  isNamedGroup: true,
  initialAvatarText: 'ab',
  initialColorIndex: 2,
  isUploadedAvatar: false,
};
const uploaded = { ...stored, isUploadedAvatar: true };

it('reads a stored colour', () => {
  expect([0, '07', ' 3 '].map(parseAvatarColorIndex)).toEqual([0, 7, 3]);
  // Number() alone would turn '' and null into 0 and [3] into 3, so these must be stopped before
  // the conversion.
  expect([-1, 1.5, '-1', '', null, [3]].map(parseAvatarColorIndex)).toEqual(Array(6).fill(undefined));
});

it.each([
  ['nothing for the same text and colour', stored, { text: ' a b', colorIndex: 2 }, undefined],
  ['four characters', stored, { text: 'a b c d e', colorIndex: 2 }, { avatarText: 'abcd', clearUploadedAvatar: false }],
  ['the colour 0', stored, { text: 'ab', colorIndex: 0 }, { avatarColor: 0, clearUploadedAvatar: false }],
  ['nothing for an untouched picture', uploaded, { text: '' }, undefined],
  ['both for a picture', uploaded, { text: 'x' }, { avatarText: 'x', avatarColor: '', clearUploadedAvatar: true }],
])('sends %s', (_, values, edit, change) => {
  expect(customAvatarChange(values, edit)).toEqual(change);
});

it('keeps a picked picture until the text or the colour changes', () => {
  const file = new File([], 'a.png');
  const edit = { text: 'ab', colorIndex: 2, file };
  // Picking colour 2 again changes nothing against what is stored, so the file stays. 'a c' is
  // cleaned to 'ac', which differs from 'ab' and drops it.
  expect(draftOf(withForm(stored, edit, { colorIndex: 2 }))).toEqual({ type: 'uploaded', file });
  expect(draftOf(withForm(stored, edit, { text: 'a c' }))).toEqual({
    type: 'generated',
    avatarText: 'ac',
    colorIndex: 2,
  });
});
