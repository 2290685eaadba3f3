import { t } from '@/framework/text/i18n';
import { TAG_PATTERN, tagLength } from '../../rules/tags';

const MAX_MCP_TAGS = 10;
const MAX_MCP_TAG_LENGTH = 24;

/** What is wrong with one tag. A blank one is simply not added. */
function validateMcpTag(tag: string): string | undefined {
  const text = tag.trim();
  if (!text) return undefined;
  if (tagLength(text) > MAX_MCP_TAG_LENGTH) {
    return t('mcp.form.tagLengthLimit', { values: { count: MAX_MCP_TAG_LENGTH } });
  }
  return TAG_PATTERN.test(text) ? undefined : t('mcp.form.tagInvalidChars');
}

export function validateMcpTags(tags: readonly string[]): string | undefined {
  if (tags.length > MAX_MCP_TAGS) return limitText();
  return tags.map(validateMcpTag).find((problem) => problem !== undefined);
}

/** Adds what was typed or pasted, parted by commas of either width, up to the first that can't be added. */
export function addTags(tags: readonly string[], typed: string): { tags: readonly string[]; problem?: string } {
  const next = [...tags];
  for (const item of typed.split(/[,，]/).map((text) => text.trim())) {
    if (!item) continue;
    if (next.includes(item)) return { tags: next };
    const problem = next.length >= MAX_MCP_TAGS ? limitText() : validateMcpTag(item);
    if (problem) return { tags: next, problem };
    next.push(item);
  }
  return { tags: next };
}

const limitText = (): string => t('mcp.form.tagLimit', { values: { count: MAX_MCP_TAGS } });
