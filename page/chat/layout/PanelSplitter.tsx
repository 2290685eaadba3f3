import { useLayoutEffect } from 'react';
import { Splitter } from '@/framework/controls/Splitter';
import { SPLITTER_DEFAULT_WIDTH, THREAD_MIN_WIDTH } from '@/framework/layout/layoutWidths';
import { useI18n } from '@/framework/text/I18nProvider';
import { useViewModel } from '@/framework/viewModel/useViewModel';
import { PanelWidthVM } from './PanelWidthVM';

/** The handle of the preview's column. It publishes the width on the page, whose styles size the column by it. */
export function PanelSplitter({ page }: { page: HTMLElement }) {
  const { t } = useI18n();
  const vm = useViewModel(() => new PanelWidthVM(window.innerWidth, listWidthAt(page)));
  const publish = () => page.style.setProperty('--vz-width-thread-panel', `${vm.width}px`);

  useLayoutEffect(publish);
  useLayoutEffect(() => {
    const measure = () => vm.measure(page.clientWidth);
    const observer = new ResizeObserver(measure);
    observer.observe(page);
    measure();
    return () => observer.disconnect();
  }, [vm, page]);

  return (
    <Splitter
      className="vz-chat-panel__splitter"
      label={t('base.threadPanel.previewWidth')}
      width={vm.width}
      min={THREAD_MIN_WIDTH}
      max={vm.maxWidth}
      active={vm.isDragging}
      onDragStart={() => vm.startDrag()}
      onDrag={(deltaX) => {
        vm.dragBy(deltaX);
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
