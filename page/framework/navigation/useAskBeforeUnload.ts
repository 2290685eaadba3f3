import { useEffect } from 'react';
import { ZERuv } from '../app/ZERuv';

/**
 * While something is unsaved, the browser asks in its own words before the page ends. A logout and the end of a
 * session get through.
 */
export function useAskBeforeUnload(isUnsaved: boolean): void {
  useEffect(() => {
    if (!isUnsaved) return;
    const ask = (event: BeforeUnloadEvent) => ZERuv.shared.isLoggingOut || event.preventDefault();
    window.addEventListener('beforeunload', ask);
    return () => window.removeEventListener('beforeunload', ask);
  }, [isUnsaved]);
}
