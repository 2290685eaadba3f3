/*
 * Shows a Markdown file either as a drawn document or as its source. The loaded text is cut into
 * sections, whose headings become the outline, and the same sections go to the document view. A
 * file that is too big or has too many sections is shown as source whatever the view mode says,
 * with a notice. Whether there is an outline to open is reported to the parent, which holds the
 * switch for it.
 */
import { useEffect, useMemo } from 'react';
import { Notice } from '@/framework/controls/Notice';
import { useI18n } from '@/framework/text/I18nProvider';
import type { RendererProps } from '../renderer';
import { FILE_SIZE_THRESHOLD } from '../sizeRules';
import { SizedSource } from '../source/SizedSource';
import { ContentGate } from '../states/ContentGate';
import { RendererState } from '../states/RendererState';
import { useFileContent, useText } from '../useFileContent';
import { useReport } from '../useReport';
import { MarkdownDocument } from './MarkdownDocument';
import { cutIntoSections, hasOutline } from './outline';

/** A small file of nothing but headings costs as much as a large one. */
const MAX_SECTIONS = 2000;

export function MarkdownRenderer({ file, viewMode, isTocOpen, onTocAvailableChange, onError }: RendererProps) {
  const { t } = useI18n();
  const content = useFileContent(file);
  const text = useText(content.bytes);
  useReport(content.error, onError);

  const isOverLimit = content.size > FILE_SIZE_THRESHOLD.MARKDOWN_PREVIEW;
  // A file over the limit isn't cut at all, so isLarge has to test the size as well: its list of
  // sections is empty and would pass for a small one.
  const sections = useMemo(() => (isOverLimit ? [] : cutIntoSections(text)), [isOverLimit, text]);
  const items = useMemo(() => sections.flatMap(({ item }) => item ?? []), [sections]);
  const isLarge = isOverLimit || sections.length > MAX_SECTIONS;
  const showsSource = isLarge || viewMode === 'source';

  const isTocAvailable = !showsSource && hasOutline(items);
  // The cleanup takes the report back, so the parent doesn't keep offering an outline after this
  // view has gone. A callback with a new identity would send false and then the value again.
  useEffect(() => {
    onTocAvailableChange?.(isTocAvailable);
    return () => onTocAvailableChange?.(false);
  }, [isTocAvailable, onTocAvailableChange]);

  return (
    <ContentGate file={file} content={content}>
      {/\S/.test(text) ? (
        <div className="vz-renderer">
          {isLarge && <Notice className="vz-renderer__notice">{t('base.filePreview.markdown.largeAutoSource')}</Notice>}
          {showsSource ? (
            <SizedSource text={text} size={content.size} language="markdown" hint="largeFilePlainHintPerf" />
          ) : (
            <MarkdownDocument sections={sections} outline={isTocAvailable && isTocOpen ? items : undefined} />
          )}
        </div>
      ) : (
        <RendererState type="empty" />
      )}
    </ContentGate>
  );
}
