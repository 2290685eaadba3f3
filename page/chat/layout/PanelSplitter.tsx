/*
 * Ties a splitter handle to a PanelWidthVM, which holds the width and its limits, and to a CSS
 * variable on the page. The page's observed width flows into the model, drags, nudges and resets
 * change what is chosen there, and the result goes back to the page as the variable.
 */
import { useLayoutEffect } from 'react';
import { Splitter } from '@/framework/controls/Splitter';
import { SPLITTER_DEFAULT_WIDTH } from '@/framework/layout/layoutWidths';
import { useI18n } from '@/framework/text/I18nProvider';
import { useViewModel } from '@/framework/viewModel/useViewModel';
import { PanelWidthVM, PREVIEW_WIDTH, SUMMARY_WIDTH } from './PanelWidthVM';

const COLUMNS = {
  preview: { width: PREVIEW_WIDTH, variable: '--vz-width-thread-panel', label: 'base.threadPanel.previewWidth' },
  summary: { width: SUMMARY_WIDTH, variable: '--vz-width-summary-panel', label: 'base.chatPage.summaryWidth' },
} as const;

interface PanelSplitterProps {
  page: HTMLElement;
  column: keyof typeof COLUMNS;
}

/** The handle of a resizable column. It publishes the width on the page, whose styles size the column by it. */
export function PanelSplitter({ page, column }: PanelSplitterProps) {
  const { t } = useI18n();
  const { width, variable, label } = COLUMNS[column];
  const vm = useViewModel(() => new PanelWidthVM(window.innerWidth, listWidthAt(page), width));
  const publish = () => page.style.setProperty(variable, `${vm.width}px`);

  // Runs after every draw, so that a width changed by a nudge, a reset or a narrower page is on
  // the page before the browser paints.
  useLayoutEffect(publish);
  useLayoutEffect(() => {
    const measure = () => vm.measure(page.clientWidth);
    const observer = new ResizeObserver(measure);
    observer.observe(page);
    // Until a first measurement the model's container width is 0, and its limits would be worked
    // out from that.
    measure();
    return () => observer.disconnect();
  }, [vm, page]);

  return (
    <Splitter
      className="vz-chat-panel__splitter"
      label={t(label)}
      width={vm.width}
      min={width.min}
      max={vm.maxWidth}
      active={vm.isDragging}
      onDragStart={() => vm.startDrag()}
      onDrag={(deltaX) => {
        vm.dragBy(deltaX);
        // dragBy notifies nobody, so without this write the column would stand still until the
        // next draw.
        publish();
      }}
      onDragEnd={() => vm.endDrag()}
      onNudge={(deltaX) => vm.nudge(deltaX)}
      onReset={() => vm.reset()}
    />
  );
}

function listWidthAt(page: HTMLElement): number {
  const width = getComputedStyle(page).getPropertyValue('--vz-wdith-conversation-list');
  return Number.parseInt(width, 10) || SPLITTER_DEFAULT_WIDTH;
}
