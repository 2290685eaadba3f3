/*
 * Frames its children as a right-hand column that can be resized, or as an overlay when the parent
 * is narrow. `RightPanelVM` holds the width and the layout; a `ResizeObserver` feeds it the
 * parent's width, and each redraw writes the result to the parent element. Dragging goes round
 * this cycle and writes the width directly. Escape closes the panel from anywhere in the window,
 * except where the key already has another use.
 */
import { X } from 'lucide-react';
import { type ReactNode, useEffect, useEffectEvent, useId, useLayoutEffect, useRef } from 'react';
import { CutText } from '@/framework/controls/CutText';
import { classNames } from '@/framework/controls/classNames';
import { IconButton } from '@/framework/controls/IconButton';
import { belongsToInputMethod } from '@/framework/controls/inputMethod';
import { Splitter } from '@/framework/controls/Splitter';
import { useI18n } from '@/framework/text/I18nProvider';
import { useViewModel } from '@/framework/viewModel/useViewModel';
import { type ResizablePanelSize, RightPanelVM } from './RightPanelVM';
import './panel.css';
import './ResizableRightPanel.css';

const PANEL_WIDTH_VARIABLE = '--vz-width-resizable-right-panel';
const PANEL_LAYOUT_ATTRIBUTE = 'data-resizable-right-panel-layout';

interface ResizableRightPanelProps {
  title: string;
  size: ResizablePanelSize;
  closeLabel: string;
  className?: string;
  onClose(): void;
  children: ReactNode;
}

/** At its parent's right edge, or over all of a narrow parent. It writes its width and layout there, for the styles. */
export function ResizableRightPanel({
  title,
  size,
  closeLabel,
  className,
  onClose,
  children,
}: ResizableRightPanelProps) {
  const { t } = useI18n();
  const titleId = useId();
  const panel = useRef<HTMLElement>(null);
  const vm = useViewModel(() => new RightPanelVM(size));

  function publish() {
    const parent = panel.current?.parentElement;
    parent?.style.setProperty(PANEL_WIDTH_VARIABLE, `${vm.width}px`);
    // Compact means less than twice the minimum width: with a minimum of 480, a parent of 959
    // pixels gets the overlay and one of 960 the split.
    parent?.setAttribute(PANEL_LAYOUT_ATTRIBUTE, vm.compact ? 'overlay' : 'split');
  }

  // Has no dependencies on purpose: every change that the view model announces reaches the parent
  // before the browser paints.
  useLayoutEffect(publish);
  useLayoutEffect(() => {
    const parent = panel.current?.parentElement;
    if (!parent) return;
    // A parent that measures 0 would count as compact, so the window's width stands in for it.
    const measure = () => vm.measure(parent.clientWidth || window.innerWidth);
    const observer = new ResizeObserver(measure);
    observer.observe(parent);
    measure();
    return () => {
      observer.disconnect();
      // The parent can outlive the panel and would keep the width and layout of one that is gone.
      parent.style.removeProperty(PANEL_WIDTH_VARIABLE);
      parent.removeAttribute(PANEL_LAYOUT_ATTRIBUTE);
    };
  }, [vm]);

  // Reads the latest `onClose` on each key press, so the listener below is registered just once.
  const closeOnEscape = useEffectEvent((event: KeyboardEvent) => {
    // In an open dialog Escape belongs to the dialog, and must not close the panel behind it too.
    const isInDialog = event.composedPath().some((target) => target instanceof HTMLDialogElement);
    if (event.key === 'Escape' && !event.defaultPrevented && !belongsToInputMethod(event) && !isInDialog) onClose();
  });
  useEffect(() => {
    window.addEventListener('keydown', closeOnEscape);
    return () => window.removeEventListener('keydown', closeOnEscape);
  }, []);

  return (
    <aside
      ref={panel}
      className={classNames('vz-right-panel', className)}
      aria-labelledby={titleId}
      data-desktop-overlay
    >
      {!vm.compact && (
        <Splitter
          className="vz-right-panel__splitter"
          label={t('base.threadPanel.previewWidth')}
          width={vm.width}
          min={size.minWidth}
          max={vm.maxWidth}
          active={vm.isDragging}
          onDragStart={() => vm.startDrag()}
          onDrag={(deltaX) => {
            // `dragBy` notifies nobody, so the width is published by hand. The offset counts from
            // the start of the drag: from 760, an offset of -40 asks for 800, within the limits.
            vm.dragBy(deltaX);
            publish();
          }}
          onDragEnd={() => vm.endDrag()}
          onNudge={(deltaX) => vm.settleAt(vm.width - deltaX)}
          onReset={() => vm.settleAt(size.defaultWidth)}
        />
      )}
      <header className="vz-preview__head vz-right-panel__head" data-desktop-chrome="header">
        <h2 id={titleId} className="vz-preview__title">
          <CutText>{title}</CutText>
        </h2>
        <IconButton icon={<X />} label={closeLabel} tooltip={false} onClick={onClose} />
      </header>
      <div className="vz-right-panel__body">{children}</div>
    </aside>
  );
}
