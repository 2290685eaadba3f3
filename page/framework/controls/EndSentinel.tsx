import { useEffect, useEffectEvent, useRef } from 'react';
import { observeNearView } from './observeNearView';

const AHEAD_PX = 200;

interface EndSentinelProps {
  /** Changes with each page, so that an end that is still in view asks again. */
  page: unknown;
  /** Called whenever the end is near the view. It decides whether there is anything to load. */
  onReach(): void;
}

/** The invisible end of a grid that grows by pages. Lists of rows are `LongList`s, which tell their range. */
export function EndSentinel({ page, onReach }: EndSentinelProps) {
  const element = useRef<HTMLDivElement>(null);
  const reach = useEffectEvent(onReach);

  // biome-ignore lint/correctness/useExhaustiveDependencies: a new observer reports at once where the end stands now
  useEffect(() => {
    const end = element.current;
    if (!end || typeof IntersectionObserver === 'undefined') return;
    return observeNearView(end, AHEAD_PX, () => reach());
  }, [page]);

  return <div ref={element} aria-hidden />;
}
