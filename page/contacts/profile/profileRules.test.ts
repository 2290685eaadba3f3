/*
 * Pins down the small rules for profiles: which contact values are shown, how numbers and
 * addresses are shortened, and which avatar files are accepted.
 */
import { expect, it } from 'vitest';
import { canvasToPngFile, isAvatarFileTooLarge, isGifImageFile } from './avatar/avatarFile';
import { getProfileContactInfo, phoneWithoutCountryCode, truncateContactEmail } from './contactInfo';

// A trailing space or a numeric type disqualifies a phone number, and 33 digits are one more than
// the pattern admits.
it.each([
  ['phone', '+86 (10) 1234-5678', 'value'],
  ['phone', '', 'empty'],
  ['phone', '13800138000 ', undefined],
  ['phone', 13800138000, undefined],
  ['phone', '1'.repeat(33), undefined],
  ['email', 'ann@acme', 'value'],
  ['email', 'a@b@c', undefined],
  ['email', '@acme', undefined],
  ['email', undefined, undefined],
] as const)('the %s %j is of the kind %s', (field, value, kind) => {
  expect(getProfileContactInfo({ [field]: value })[field]?.kind).toBe(kind);
});

// "US" holds no digits, so the code comes from area_code. The code 44 doesn't fit +86, so the
// fallback removes 86. "8612345" stays whole, because what follows 86 is neither a separator nor
// an eleven-digit number starting with 1.
it.each([
  ['+44 20 7946', { phone_code: '+44' }, '20 7946'],
  ['12025550100', { phone_country_code: 'US', area_code: 1 }, '2025550100'],
  ['+8613800138000', { country_code: '44' }, '13800138000'],
  ['86-10-1234', {}, '10-1234'],
  ['8612345', {}, '8612345'],
])('%j with %j shows as %j', (phone, profile, shown) => {
  expect(phoneWithoutCountryCode(phone, profile)).toBe(shown);
});

it('cuts an e-mail address to 100 characters', () => {
  expect(truncateContactEmail('a'.repeat(100))).toBe('a'.repeat(100));
  // The ellipsis counts towards the limit, which leaves 99 letters.
  expect(truncateContactEmail('a'.repeat(101))).toBe(`${'a'.repeat(99)}…`);
});

it('takes avatar files up to exactly 5 MiB', () => {
  const tooLarge = (size: number) => isAvatarFileTooLarge(new File([new Uint8Array(size)], 'a.png'));
  expect([tooLarge(5_242_880), tooLarge(5_242_881)]).toEqual([false, true]);
});

it('tells a GIF by its type, and by its name only without one', () => {
  const isGif = (name: string, type: string) => isGifImageFile(new File([], name, { type }));
  expect([isGif('a', 'image/gif'), isGif('A.GIF', ''), isGif('a.gif', 'image/png')]).toEqual([true, true, false]);
});

it('makes no file of a canvas that yields nothing', async () => {
  // A null blob is how toBlob reports failure.
  await expect(canvasToPngFile({ toBlob: (done) => done(null) }, 'a.png')).rejects.toThrow('Failed to process image');
});
