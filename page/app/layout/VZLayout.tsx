import {
  type FocusEvent,
  type ReactNode,
  type RefObject,
  useLayoutEffect,
  useRef,
  useState,
  useSyncExternalStore,
} from 'react';
import { classNames } from '@/framework/controls/classNames';
import { Splitter } from '@/framework/controls/Splitter';
import {
  NAV_RAIL_COLLAPSED_WIDTH,
  NAV_RAIL_EXPANDED_WIDTH,
  SPLITTER_MAX_WIDTH,
  SPLITTER_MIN_WIDTH,
} from '@/framework/layout/layoutWidths';
import { useI18n } from '@/framework/text/I18nProvider';
import { useViewModel } from '@/framework/viewModel/useViewModel';
import { VZViewQueue } from '@/framework/viewQueue/VZViewQueue';
import { ViewStack } from '@/framework/viewQueue/viewStack';
import { type Handle, SplitLayoutVM } from './SplitLayoutVM';
import './VZLayout.css';

const ScreenSize = { normal: 0, small: 1 } as const;
type ScreenSize = (typeof ScreenSize)[keyof typeof ScreenSize];

type ElementRef = RefObject<HTMLDivElement | null>;

interface VZLayoutProps {
  onRenderTab(size: ScreenSize): ReactNode;
  contentLeft: ReactNode;
  /** What the content column shows while nothing is pushed onto it. */
  contentRight: ReactNode;
  onLeftContext(queue: ViewStack): void;
  onRightContext(queue: ViewStack): void;
  /** When this doesn't fit beside the left column, the two columns take turns. */
  contentMinWidth?: number;
}

/** The frame of the main window: the rail, the left column and the content column. */
export function VZLayout(props: VZLayoutProps) {
  const { t } = useI18n();
  const vm = useViewModel(() => new SplitLayoutVM());
  const layout = useRef<HTMLDivElement>(null);
  const rail = useRef<HTMLDivElement>(null);
  const content = useRef<HTMLDivElement>(null);
  const left = useRef<HTMLDivElement>(null);
  const [rightStack] = useState(() => new ViewStack());
  const isOpen = useSyncExternalStore(rightStack.subscribe, () => rightStack.viewCount() > 0);

  const { isNarrow, draggingTarget } = vm;
  const mode = vm.modeFor(props.contentMinWidth);
  const noteFocus = useFocusReturn(left, isOpen);
  const isCovered = isOpen && (mode === 'single' || isNarrow);
  const railStandsRight = Boolean(Reflect.get(window, '__POWERED_EXTENSION__'));

  // React never draws the widths, so that a drag can change them without a render.
  const drawWidths = () => applyWidths(vm, layout, rail, content);
  useLayoutEffect(drawWidths);
  useLayoutEffect(() => watchWidths(vm, layout, content), [vm]);

  const splitterProps = (handle: Handle) => ({
    active: draggingTarget === handle,
    onDragStart: () => vm.startDrag(handle),
    onDrag(deltaX: number) {
      vm.dragBy(deltaX);
      drawWidths();
    },
    onDragEnd() {
      vm.endDrag();
      measure(vm, layout, content);
    },
    onNudge: (deltaX: number) => vm.nudge(handle, deltaX),
    onReset: () => vm.reset(handle),
  });

  const railColumn = (
    <div ref={rail} className="vz-layout-tab">
      {props.onRenderTab(isNarrow ? ScreenSize.small : ScreenSize.normal)}
    </div>
  );

  return (
    <div ref={layout} className={classNames('vz-layout', isNarrow && 'vz-layout-narrow')}>
      {!railStandsRight && railColumn}
      <div
        ref={content}
        className={classNames('vz-layout-content', isOpen && 'vz-layout-open')}
        data-layout-mode={mode}
      >
        <div
          ref={left}
          className="vz-layout-content-left"
          tabIndex={-1}
          onFocus={noteFocus}
          inert={isCovered}
          aria-hidden={isCovered || undefined}
        >
          <VZViewQueue onContext={props.onLeftContext}>{props.contentLeft}</VZViewQueue>
        </div>
        <main className="vz-layout-content-right">
          <VZViewQueue stack={rightStack} animateFirstRoute={mode === 'single'} onContext={props.onRightContext}>
            {props.contentRight}
          </VZViewQueue>
        </main>
        {!isNarrow && (
          <Splitter
            className="vz-layout-splitter"
            label={t('app.layout.listWidth')}
            width={vm.leftWidth}
            min={SPLITTER_MIN_WIDTH}
            max={SPLITTER_MAX_WIDTH}
            {...splitterProps('content')}
          />
        )}
      </div>
      {railStandsRight && railColumn}
      {!isNarrow && !railStandsRight && (
        <Splitter
          className="vz-layout-nav-splitter"
          label={t('app.layout.railWidth')}
          width={vm.navRailWidth}
          min={NAV_RAIL_COLLAPSED_WIDTH}
          max={NAV_RAIL_EXPANDED_WIDTH}
          {...splitterProps('nav')}
        />
      )}
    </div>
  );
}

/** A page that closes takes the focus with it, which then returns to its last place in the left column. */
function useFocusReturn(left: ElementRef, isOpen: boolean) {
  const lastFocused = useRef<HTMLElement>(null);
  const wasOpen = useRef(isOpen);

  useLayoutEffect(() => {
    const hasClosed = wasOpen.current && !isOpen;
    wasOpen.current = isOpen;
    if (!hasClosed || !document.activeElement?.matches('body, .vz-layout-content-right *')) return;
    for (const place of [lastFocused.current, left.current]) {
      place?.focus({ preventScroll: true });
      if (place === document.activeElement) return;
    }
  }, [left, isOpen]);

  return ({ target }: FocusEvent<HTMLElement>) => {
    lastFocused.current = target;
  };
}

/** The pages inside read these variables too, "wdith" as it is spelt. The narrow mode has none of them. */
function applyWidths(vm: SplitLayoutVM, layout: ElementRef, rail: ElementRef, content: ElementRef): void {
  const pixels = (width: number) => (vm.isNarrow ? '' : `${width}px`);
  layout.current?.style.setProperty('--vz-width-layout-tab', pixels(vm.navRailWidth));
  content.current?.style.setProperty('--vz-width-layout-tab', pixels(vm.navRailWidth));
  content.current?.style.setProperty('--vz-width-layout-content-left', pixels(vm.leftWidth));
  content.current?.style.setProperty('--vz-wdith-conversation-list', pixels(vm.leftWidth));
  rail.current?.classList.toggle('vz-layout-tab-expanded', vm.navRailWidth >= NAV_RAIL_EXPANDED_WIDTH);
}

function measure(vm: SplitLayoutVM, layout: ElementRef, content: ElementRef): void {
  if (vm.draggingTarget) return;
  vm.measure({
    window: window.innerWidth,
    layout: layout.current?.clientWidth ?? 0,
    container: content.current?.clientWidth ?? 0,
  });
}

/** Measures once in every frame in which a size has changed, and hears the pages' wishes. Answers the stop. */
function watchWidths(vm: SplitLayoutVM, layout: ElementRef, content: ElementRef): () => void {
  let frame = 0;
  const measureSoon = () => {
    frame ||= requestAnimationFrame(() => {
      frame = 0;
      measure(vm, layout, content);
    });
  };

  const listening = new AbortController();
  const { signal } = listening;
  window.addEventListener('resize', measureSoon, { signal });
  window.addEventListener('vz:layout-left-width', (event) => vm.impose(event.detail?.width), { signal });
  // The content element also changes when the rail does. The observer begins with its size, once it is laid out.
  const observer = new ResizeObserver(measureSoon);
  if (content.current) observer.observe(content.current);

  return () => {
    listening.abort();
    observer.disconnect();
    cancelAnimationFrame(frame);
  };
}
