import { useEffect, useEffectEvent, useState } from 'react';
import { useI18n } from '@/framework/text/I18nProvider';
import { failureText } from '../client/marketFailure';
import type { PageToast } from './PageToast';

/** Loads once what a dialog can't open without. A failure is told, and the request for the dialog dropped. */
export function useBeforeDialog<Value>(
  load: (signal: AbortSignal) => Promise<Value>,
  { notices, onClose }: { notices: PageToast; onClose(): void },
): Value | undefined {
  const { t } = useI18n();
  const [value, setValue] = useState<Value>();
  const start = useEffectEvent(load);
  const giveUp = useEffectEvent((failure: unknown) => {
    notices.show(failureText(failure, t('skillMarket.common.loadFailed')), 'error');
    onClose();
  });
  useEffect(() => {
    const loading = new AbortController();
    const { signal } = loading;
    start(signal).then(
      (loaded) => signal.aborted || setValue(() => loaded),
      (failure: unknown) => signal.aborted || giveUp(failure),
    );
    return () => loading.abort();
  }, []);
  return value;
}
