import { useEffect, useState } from 'react';
import { useUnfinishedWork } from '@/framework/leaving/useUnfinishedWork';
import { useLatest } from '@/framework/viewModel/useLatest';
import type { ChannelRef } from '@/imClient/channelIds';
import { KeptInput } from './KeptInput';

interface Options {
  /** Nobody is asked about a text that is on its way. */
  isSaving?: boolean;
  channel?: ChannelRef;
}

/**
 * Like `useState`, for a text that takes the place of `stored`, and follows that until somebody types. It is unfinished
 * work, and comes back after its place or its session has ended without a question. Also answers the one way to close its
 * form.
 */
export function useKeptText(kind: string, stored: string, { isSaving = false, channel }: Options = {}) {
  const [kept] = useState(() => new KeptInput<string>(kind, channel));
  const [typed, setText] = useState(() => kept.read());
  const text = typed ?? stored;
  const latest = useLatest({ text, isUnfinished: !isSaving && text !== stored });
  const leave = useUnfinishedWork({
    name: 'base.leaving.form',
    isUnfinished: () => latest().isUnfinished,
    keep: (loss) => loss !== 'view' && kept.keep(latest().text),
  });
  useEffect(() => kept.forget(), [kept]);
  return [text, setText, leave] as const;
}
