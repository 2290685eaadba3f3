import { t } from '@/framework/text/i18n';

export const MAX_SKILL_TAGS = 10;
const MAX_SKILL_TAG_LENGTH = 10;

export const TAG_PATTERN = /^[\p{L}\p{N} _./#+-]+$/u;

/** Counts code points, so that a rare Chinese character is one. */
export const tagLength = (tag: string): number => [...tag].length;

/** What is wrong with one typed tag. An empty one is simply not added. */
export function validateSkillTag(tag: string): string | undefined {
  const text = tag.trim();
  if (!text) return undefined;
  if (tagLength(text) > MAX_SKILL_TAG_LENGTH) {
    return t('skillMarket.form.tagLengthLimit', { values: { count: MAX_SKILL_TAG_LENGTH } });
  }
  return TAG_PATTERN.test(text) ? undefined : t('skillMarket.form.tagInvalidChars');
}

/** The first problem of a whole list. A tag that the skill has already may stay, however long it is. */
export function validateSkillTags(tags: readonly string[], stored: readonly string[] = []): string | undefined {
  if (tags.length > MAX_SKILL_TAGS) return tagLimitText();
  const kept = new Set(stored.map((tag) => tag.trim()));
  const seen = new Set<string>();
  for (const tag of tags.map((text) => text.trim())) {
    if (!tag) return t('skillMarket.form.tagInvalidChars');
    if (seen.has(tag)) return t('skillMarket.form.tagDuplicate');
    seen.add(tag);
    const isKeptLength = kept.has(tag) && tagLength(tag) > MAX_SKILL_TAG_LENGTH;
    if (isKeptLength && !TAG_PATTERN.test(tag)) return t('skillMarket.form.tagInvalidChars');
    const problem = isKeptLength ? undefined : validateSkillTag(tag);
    if (problem) return problem;
  }
  return undefined;
}

export function tagLimitText(): string {
  return t('skillMarket.form.tagLimit', { values: { count: MAX_SKILL_TAGS } });
}
