/*
 * Renders release notes from Markdown with a fixed list of permitted elements, and gives links a
 * renderer of their own that checks the address.
 */
import { type ComponentProps, memo } from 'react';
import { isSafeUrl } from '@/framework/format/security';
import { BASE_ALLOW_LIST } from '@/framework/markdown/allowList';
import { Markdown } from '@/framework/markdown/Markdown';

const CHANGELOG_MARKDOWN_ELEMENTS =
  'p strong em del ul ol li a code pre blockquote hr br h1 h2 h3 h4 h5 h6 table thead tbody tr th td input'.split(' ');

/**
 * The element list must follow the spread, or the base list's own tagNames would replace it.
 */
const ALLOW_LIST = { ...BASE_ALLOW_LIST, tagNames: CHANGELOG_MARKDOWN_ELEMENTS };

/** Release notes: text only, so that showing them loads nothing. */
export const ChangelogMarkdown = memo(function ChangelogMarkdown({ content = '' }: { content?: string }) {
  return (
    <div className="vz-markdown">
      <Markdown text={content} allowList={ALLOW_LIST} elements={{ a: WebLink }} />
    </div>
  );
});

function WebLink({ href = '', children }: ComponentProps<'a'>) {
  // A link whose address does not pass keeps its text and loses only the anchor.
  if (!isSafeUrl(href)) return children;
  return (
    <a href={href} target="_blank" rel="noopener noreferrer">
      {children}
    </a>
  );
}
