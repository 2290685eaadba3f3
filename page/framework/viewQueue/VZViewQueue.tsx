import {
  type ComponentProps,
  isValidElement,
  type ReactNode,
  useEffect,
  useEffectEvent,
  useLayoutEffect,
  useRef,
  useState,
  useSyncExternalStore,
} from 'react';
import { classNames } from '../controls/classNames';
import { usePage } from '../controls/usePage';
import { PlaceContext, useInnerPlace } from '../leaving/useUnfinishedWork';
import { ViewStack, VZViewQueueStatus } from './viewStack';
import './VZViewQueue.css';

/** Ends a slide whose end event never comes: the queue is hidden, or a style has switched the animation off. */
const SLIDE_TIMEOUT_MS = 300;

const SLIDE_CLASSES = {
  [VZViewQueueStatus.Normal]: undefined,
  [VZViewQueueStatus.Push]: 'vz-viewqueue-view-in',
  [VZViewQueueStatus.Pop]: 'vz-viewqueue-view-out',
};

interface VZViewQueueProps {
  /** Called at mount with the queue's operations. */
  onContext?: (queue: ViewStack) => void;
  /** The first view that `replaceToRoot` puts into the empty queue slides in. */
  animateFirstRoute?: boolean;
  /** For an owner that has made the stack itself. */
  stack?: ViewStack;
  /** The base view, always present beneath the pushed ones. */
  children?: ReactNode;
}

/** Stacks pages within one area of the window. */
export function VZViewQueue({ onContext, animateFirstRoute, stack: given, children }: VZViewQueueProps) {
  const [stack] = useState(() => given ?? new ViewStack({ animateFirstRoute }));
  const snapshot = useSyncExternalStore(stack.subscribe, stack.getSnapshot);
  const { queues, status } = snapshot;
  const frontIndex = queues.length - (status === VZViewQueueStatus.Pop ? 2 : 1);

  useLayoutEffect(() => {
    if (animateFirstRoute !== undefined) stack.animateFirstRoute = animateFirstRoute;
  }, [stack, animateFirstRoute]);

  const handOver = useEffectEvent(() => onContext?.(stack));
  useLayoutEffect(() => {
    handOver();
  }, []);

  useEffect(() => {
    if (snapshot.status === VZViewQueueStatus.Normal) return;
    const timer = setTimeout(() => stack.animationEnd(), SLIDE_TIMEOUT_MS);
    return () => clearTimeout(timer);
  }, [stack, snapshot]);

  return (
    <div className="vz-viewqueue">
      <div className="vz-viewqueue-route">
        <Layer stack={stack} inFront={frontIndex < 0}>
          {children}
        </Layer>
        {queues.map(({ key, view }, index) => {
          const isTop = index === queues.length - 1;
          return (
            <Layer
              key={key}
              stack={stack}
              inFront={index === frontIndex}
              id={isTop ? 'vz-viewqueue-view-last' : undefined}
              className={isTop ? SLIDE_CLASSES[status] : undefined}
              onAnimationEnd={(event) => {
                if (isTop && event.target === event.currentTarget) stack.animationEnd();
              }}
            >
              {view}
            </Layer>
          );
        })}
      </div>
    </div>
  );
}

interface LayerProps extends ComponentProps<'div'> {
  stack: ViewStack;
  inFront: boolean;
}

/** A covered layer keeps its state but is out of the keyboard's reach; uncovered, it gets back the focus it lost. */
function Layer({ stack, inFront, className, ...attributes }: LayerProps) {
  const layer = useRef<HTMLDivElement>(null);
  const page = usePage(layer, inFront && identityOf(attributes.children));
  const place = useInnerPlace();
  const focusedWhenCovered = useRef<HTMLElement | null>(null);

  useLayoutEffect(() => {
    const focused = document.activeElement;
    if (!inFront) {
      focusedWhenCovered.current = focused instanceof HTMLElement && layer.current?.contains(focused) ? focused : null;
    } else if (focused === document.body || layer.current?.parentElement?.contains(focused)) {
      focusedWhenCovered.current?.focus({ preventScroll: true });
    }
  }, [inFront]);

  useLayoutEffect(() => {
    if (inFront) stack.place = place;
  }, [stack, inFront, place]);

  return (
    <PlaceContext value={place}>
      <div
        ref={layer}
        className={classNames('vz-viewqueue-view', className)}
        inert={!inFront}
        {...page}
        {...attributes}
      />
    </PlaceContext>
  );
}

/** React keeps a view in its place for as long as this stays the same. */
const identityOf = (view: ReactNode) => (isValidElement(view) && (view.key ?? view.type)) || true;
