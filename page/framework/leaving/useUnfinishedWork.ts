import { createContext, useContext, useEffect, useState } from 'react';
import { useLatest } from '../viewModel/useLatest';
import { closeWork, Place, rightPane, type UnfinishedWork } from './places';

/**
 * The place in which a view stands. Each dialog and each pushed page is one, so whoever closes it is asked about
 * whatever is unfinished there.
 */
export const PlaceContext = createContext(rightPane);

/**
 * Holds the work for as long as the view stands. It is taken from the first drawing, so it reads a view model. Answers
 * the one way to close the view, for its buttons, the Escape key and a press beside it.
 */
export function useUnfinishedWork(first: UnfinishedWork): (close: () => void) => void {
  const place = useContext(PlaceContext);
  const [work] = useState(first);
  useEffect(() => place.hold(work), [place, work]);
  return (close) => closeWork(work, close);
}

/** The same for a form whose view knows whether the user has changed it. Answers its one way to close. */
export function useUnfinishedForm(isChanged: boolean, close = () => {}): () => void {
  const isUnfinished = useLatest(isChanged);
  const leave = useUnfinishedWork({ name: 'base.leaving.form', isUnfinished });
  return () => leave(close);
}

/** Whether a form's fields differ from those with which it opened. What was changed and changed back doesn't. */
export function useChanged(fields: unknown): boolean {
  const now = JSON.stringify(fields);
  const [first] = useState(now);
  return now !== first;
}

/** A place within that of the view, for what is closed as a whole. */
export function useInnerPlace(): Place {
  const outer = useContext(PlaceContext);
  const [place] = useState(() => new Place(outer));
  return place;
}
