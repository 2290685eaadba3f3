import { useEffect, useState } from 'react';
import type { ChannelRef } from '@/imClient/channelIds';
import { toast } from '../../controls/toast';
import { t } from '../../text/i18n';
import { useLatest } from '../../viewModel/useLatest';
import { useUnfinishedWork } from '../useUnfinishedWork';
import { inputSaved, KeptInput } from './KeptInput';

/**
 * Like `useState`, for a text that takes the place of `stored`, and follows that until somebody types. It is unfinished
 * work, and comes back after its place or its session has ended without a question. Also answers the one way to close its
 * form, and the one to save it, in which the text outlives its form until the service has it.
 */
export function useKeptText(kind: string, stored: string, channel?: ChannelRef) {
  const [kept] = useState(() => new KeptInput<string>(kind, channel));
  const [typed, setText] = useState(() => kept.read());
  const [isOutdated] = useState(() => kept.isOutdated(stored));
  const text = typed ?? stored;
  const leave = useKeptWork(kept, text, stored);

  useEffect(() => {
    kept.forget();
    if (isOutdated) toast.warning(t('base.leaving.changedElsewhere'));
    // The form before this one may have been closed while it was being saved.
    return inputSaved.add((other, saved) => {
      if (other !== kept && other.key === kept.key) setText((now) => (now === saved ? undefined : now));
    });
  }, [kept, isOutdated]);

  const untilSaved = <Outcome>(send: () => Promise<Outcome>, others?: unknown) => kept.save(text, send, others);
  return [text, setText, leave, untilSaved] as const;
}

/** The same for a text that a view model holds while it is edited. That takes it from `kept`, and saves it by that. */
export function useKeptWork(kept: KeptInput<string>, text: string | undefined, stored: string) {
  const latest = useLatest({ text, stored });
  return useUnfinishedWork({
    name: 'base.leaving.form',
    get isSaving() {
      return kept.isSaving;
    },
    isUnfinished() {
      const now = latest();
      return !kept.isSaving && now.text !== undefined && now.text !== now.stored;
    },
    keep(loss) {
      const now = latest();
      if (now.text !== undefined && (loss !== 'view' || kept.isSaving)) kept.keepOver(now.text, now.stored);
    },
  });
}
