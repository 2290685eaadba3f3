import { type RefObject, useEffect, useState } from 'react';
import { useI18n } from '@/framework/text/I18nProvider';

/** A heading counts as reached in the upper third of the area. */
const REACHED_AREA = '0px 0px -68% 0px';

interface Entry {
  heading: HTMLElement;
  text: string;
}

/** The sections of the text that stands in the scrolling area. It shows only beside a wide page. */
export function Toc({ area }: { area: RefObject<HTMLElement | null> }) {
  const { t } = useI18n();
  const entries = useEntries(area);
  const [active, setActive] = useState<HTMLElement>();

  useEffect(() => {
    if (typeof IntersectionObserver === 'undefined') return;
    const observer = new IntersectionObserver(
      (changes) => {
        const reached = changes.filter(({ isIntersecting }) => isIntersecting);
        const [first] = reached.sort((a, b) => a.boundingClientRect.top - b.boundingClientRect.top);
        if (first) setActive(first.target as HTMLElement);
      },
      { root: area.current, rootMargin: REACHED_AREA },
    );
    for (const { heading } of entries) observer.observe(heading);
    return () => observer.disconnect();
  }, [entries, area]);

  if (entries.length < 2) return null;
  return (
    <nav className="vz-summary-detail__toc" aria-label={t('summary.detail.tocTitle')}>
      <ol>
        {entries.map(({ heading, text }, index) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: two sections may have one name
          <li key={index}>
            <button
              type="button"
              title={text}
              aria-current={heading === active ? 'location' : undefined}
              onClick={() => {
                heading.scrollIntoView({ block: 'start' });
                setActive(heading);
              }}
            >
              <span>{String(index + 1).padStart(2, '0')}</span>
              {text}
            </button>
          </li>
        ))}
      </ol>
    </nav>
  );
}

/** As they stand in the document, since a long text is drawn bit by bit. The list stays the same until one differs. */
function useEntries(area: RefObject<HTMLElement | null>): Entry[] {
  const [entries, setEntries] = useState<Entry[]>([]);
  useEffect(() => {
    if (!area.current) return;
    const read = () => {
      const headings = area.current?.querySelector('.summary-content-markdown')?.querySelectorAll('h2') ?? [];
      const found = [...headings]
        .map((heading) => ({ heading, text: heading.textContent.trim() }))
        .filter(({ text }) => text);
      setEntries((known) => (isSameList(known, found) ? known : found));
    };
    read();
    const observer = new MutationObserver(read);
    observer.observe(area.current, { childList: true, subtree: true, characterData: true });
    return () => observer.disconnect();
  }, [area]);
  return entries;
}

function isSameList(a: Entry[], b: Entry[]): boolean {
  return (
    a.length === b.length &&
    a.every(({ heading, text }, index) => heading === b[index]?.heading && text === b[index].text)
  );
}
