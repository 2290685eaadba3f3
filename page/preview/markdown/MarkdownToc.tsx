/*
 * Lists the headings of a document as buttons and tells the parent which one was picked. It holds
 * no choice of its own: the active id comes back as a prop, marks its entry and brings it into
 * view.
 */
import { List } from 'lucide-react';
import { memo, useEffect, useRef } from 'react';
import { useI18n } from '@/framework/text/I18nProvider';
import { labelOf, type TocItem } from './outline';

interface MarkdownTocProps {
  items: TocItem[];
  activeId?: string;
  onSelect(id: string): void;
}

export const MarkdownToc = memo(function MarkdownToc({ items, activeId, onSelect }: MarkdownTocProps) {
  const { t } = useI18n();
  const list = useRef<HTMLUListElement>(null);
  // Runs after the render that moved aria-current, so the query finds the new entry. With
  // "nearest" the list stays still while that entry is in view already.
  useEffect(() => {
    if (activeId) list.current?.querySelector('[aria-current]')?.scrollIntoView({ block: 'nearest' });
  }, [activeId]);

  return (
    <nav className="vz-toc" aria-label={t('base.filePreview.toc.title')}>
      <p className="vz-toc__title">
        <List size={16} />
        {t('base.filePreview.toc.title')}
      </p>
      <ul ref={list} className="vz-toc__list">
        {items.map((item) => (
          <li key={item.id}>
            <button
              type="button"
              className={`vz-toc__entry vz-toc__entry--${item.level}`}
              title={labelOf(item)}
              aria-current={item.id === activeId ? 'location' : undefined}
              onClick={() => onSelect(item.id)}
            >
              {labelOf(item)}
            </button>
          </li>
        ))}
      </ul>
    </nav>
  );
});
