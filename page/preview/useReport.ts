import { useEffect, useEffectEvent } from 'react';

/** Tells the host of a failure once, however often the renderer is drawn. */
export function useReport(error: string | undefined, onError: ((text: string) => void) | undefined): void {
  const report = useEffectEvent((text: string) => onError?.(text));
  useEffect(() => {
    if (error) report(error);
  }, [error]);
}
