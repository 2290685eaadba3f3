const BRAND = '穗澜';
const MAX_COUNT = 99;

/** What a page wants the window title to name. */
export interface TitleContext {
  primaryTitle?: string;
  parentTitle?: string;
  moduleTitle?: string;
}

interface TitleParts {
  unreadConversationCount: number;
  context?: TitleContext;
  /** Stands in for a missing primary title. */
  fallbackTitle?: string;
  brand?: string;
}

function formatUnreadConversationPrefix(count: number): string {
  if (!Number.isFinite(count) || count <= 0) return '';
  const whole = Math.floor(count);
  return whole > MAX_COUNT ? `(${MAX_COUNT}+) ` : `(${whole}) `;
}

/** For example "(3) Team > Alice - 穗澜". */
export function buildDocumentTitle({ unreadConversationCount, context, fallbackTitle, brand }: TitleParts): string {
  const primary = context?.primaryTitle?.trim();
  const parent = context?.parentTitle?.trim();
  const head = primary && parent ? `${parent} > ${primary}` : primary || fallbackTitle?.trim();
  const body = [head, context?.moduleTitle?.trim(), brand?.trim() || BRAND].filter(Boolean).join(' - ');
  return formatUnreadConversationPrefix(unreadConversationCount) + body;
}
