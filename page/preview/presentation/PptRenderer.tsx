/*
 * Shows a presentation as a column of pages in one scroller. The page list comes from
 * parsePptData, and a loading, error or empty state stands in until there are pages to draw. A
 * host can hold a ref to scroll to a page by its number.
 */
import { type Ref, useCallback, useImperativeHandle, useRef } from 'react';
import { useOutcome } from '@/framework/requests/useOutcome';
import { useI18n } from '@/framework/text/I18nProvider';
import type { RendererProps } from '../renderer';
import { RendererState } from '../states/RendererState';
import { useReport } from '../useReport';
import { PptPageRenderer } from './PptPageRenderer';
import { parsePptData } from './pptData';
import './presentation.css';

interface PptRendererProps extends RendererProps {
  ref?: Ref<{ jumpToPage(number: number): void }>;
  previewOnly?: boolean;
}

/** A presentation as the service prepares it: a list of HTML pages. No extension leads here. @public */
export function PptRenderer({ ref, file, previewOnly = false, onError }: PptRendererProps) {
  const { t } = useI18n();
  const scroller = useRef<HTMLDivElement>(null);
  const load = useCallback((signal: AbortSignal) => parsePptData(file.url, signal), [file.url]);
  // parsePptData answers a failed download or bad data with an error text in its result, so both
  // outcomes are read from the value. The empty default covers the time before there is one.
  const { value: { data: list, error } = {}, loading, reload } = useOutcome(load);
  useReport(error, onError);

  useImperativeHandle(ref, () => ({
    jumpToPage(number) {
      const page = scroller.current?.querySelector<HTMLElement>(`[data-page="${number}"]`);
      // Without a list the total counts as 0, so nothing scrolls. With a total of 3, a jump to 5
      // is ignored even if such a page is drawn.
      if (page && number >= 1 && number <= (list?.total ?? 0)) {
        void scroller.current?.scrollTo({ top: page.offsetTop, behavior: 'smooth' });
      }
    },
  }));

  if (loading) return <RendererState type="loading" message={t('base.filePreview.ppt.loadingPresentation')} />;
  if (error) return <RendererState type="error" message={error} onRetry={reload} />;
  if (!list?.data.length) return <RendererState type="empty" message={t('base.filePreview.ppt.noContent')} />;
  return (
    <div ref={scroller} className="vz-slides">
      {list.data.map(({ index, ...page }, place) => (
        <PptPageRenderer
          // biome-ignore lint/suspicious/noArrayIndexKey: the list may give two pages one number
          key={place}
          {...page}
          index={index || place + 1}
          total={list.total}
          pageId={`ppt-${file.name}-${index || place}`}
          previewOnly={previewOnly}
        />
      ))}
    </div>
  );
}
