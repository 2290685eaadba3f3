import { useEffect, useState } from 'react';
import { useLatest } from '../../viewModel/useLatest';
import { useUnfinishedWork } from '../useUnfinishedWork';
import { KeptInput } from './KeptInput';

interface KeptForm<Fields> {
  /** With the id of what the form changes. */
  kind: string;
  /** As they can be stored. No secret may be among them. */
  fields: Fields;
  /** Whoever closes the form or leaves its place is asked. */
  isChanged: boolean;
  /** It is lost if the session ends with this request. */
  isSaving: boolean;
  /** Gets the fields that an earlier form has left. */
  takeUp(fields: Fields): void;
}

/**
 * Like `useUnfinishedForm`, for a form of several fields. They come back after its place or its session has ended without
 * a question.
 */
export function useKeptForm<Fields>(form: KeptForm<Fields>, close = () => {}): () => void {
  const [kept] = useState(() => new KeptInput<Fields>(form.kind));
  const latest = useLatest(form);
  const leave = useUnfinishedWork({
    name: 'base.leaving.form',
    get isSaving() {
      return latest().isSaving;
    },
    isUnfinished: () => latest().isChanged,
    keep(loss) {
      // What only loses its place goes on being saved, and must not come back once it is.
      if (loss === 'page' || (loss === 'place' && !latest().isSaving)) kept.keep(latest().fields);
    },
  });

  useEffect(() => {
    const fields = kept.take();
    if (fields) latest().takeUp(fields);
  }, [kept, latest]);

  return () => leave(close);
}
