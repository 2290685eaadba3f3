/*
 * Draws the scope of a snapshot as a list and its text as Markdown, section by section. The text
 * is shortened to MAX_RENDER_CHARS, divided by cutIntoSections and handed to useDrawnSections,
 * whose result is what gets drawn. A section that is judged too costly to parse appears as plain
 * text instead.
 */
import { memo, useMemo } from 'react';
import type { Components } from 'react-markdown';
import { cutText } from '@/framework/format/cutText';
import { Markdown } from '@/framework/markdown/Markdown';
import { useI18n } from '@/framework/text/I18nProvider';
import { rawHtmlAsTextPlugin } from '@/messages/markdown/messageSteps';
import { isTooCostlyToParse } from '@/messages/markdown/parseCost';
import { useDrawnSections } from '@/preview/markdown/MarkdownDocument';
import { cutIntoSections } from '@/preview/markdown/outline';
import type { SummaryShareSnapshot } from '../../service/records';
import { describeScope } from './shareScope';
import './SummaryShareContent.css';

const MAX_RENDER_CHARS = 100_000;

/** A shared text, which anybody may have written: it loads no picture and leads nowhere but to the web. */
export function SummaryShareContent({ snapshot }: { snapshot: SummaryShareSnapshot }) {
  const { t, locale } = useI18n();
  const scope = describeScope(snapshot, locale);
  // Shortening comes first, so that the division has a bounded text to work on. The result is kept
  // for as long as the snapshot is the same object.
  const sections = useMemo(() => cutIntoSections(cutText(snapshot.content ?? '', MAX_RENDER_CHARS)), [snapshot]);
  const drawn = useDrawnSections(sections);
  return (
    <div>
      {scope.length > 0 && (
        <ul className="vz-share__scope" aria-label={t('summary.share.metaLabel')}>
          {scope.map((item) => (
            <li key={item}>{item}</li>
          ))}
        </ul>
      )}
      <div className="vz-markdown vz-share__text">
        {drawn.map((section, place) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: the sections of a text never change their order
          <Section key={place} text={section.text} />
        ))}
      </div>
    </div>
  );
}

/**
 * Memoized by its text, so that drawing the parent again doesn't parse the unchanged sections
 * again.
 */
const Section = memo(function Section({ text }: { text: string }) {
  return isTooCostlyToParse(text) ? <p>{text}</p> : <Markdown text={text} markdownSteps={STEPS} elements={ELEMENTS} />;
});

const STEPS = [rawHtmlAsTextPlugin];

const ELEMENTS: Components = {
  // The alternative text takes the place of the picture, so there is no image element to request
  // anything.
  img: ({ alt }) => alt,
  a: ({ href, children }) =>
    isWebAddress(href) ? (
      <a href={href} target="_blank" rel="noopener noreferrer">
        {children}
      </a>
    ) : (
      children
    ),
};

function isWebAddress(href = ''): boolean {
  // URL.parse gives null instead of throwing. "/summary" has no base to be resolved against and
  // gives null, and "mailto:" parses but isn't in the list, so either leaves the words of the link
  // without the link.
  return ['http:', 'https:'].includes(URL.parse(href)?.protocol ?? '');
}
