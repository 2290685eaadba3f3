import { createContext, useContext, useEffect, useState } from 'react';
import { useLatest } from '../viewModel/useLatest';
import type { RouteContextConfig } from '../viewQueue/routeContext';
import { closeWork, rightPane, type UnfinishedWork } from './places';

/** The place in which a view stands. Dialogs belong to the place from which they were opened. */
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
export function useUnfinishedForm(isChanged: boolean, close: () => void): () => void {
  const isUnfinished = useLatest(isChanged);
  const leave = useUnfinishedWork({ name: 'base.leaving.form', isUnfinished });
  return () => leave(close);
}

/** The same for a form that is a page of its own on a panel, and is left by "Back". */
export function useUnfinishedPage(isChanged: boolean, page: RouteContextConfig): void {
  const isUnfinished = useLatest(isChanged);
  const leave = useUnfinishedWork({ name: 'base.leaving.form', isUnfinished });
  useEffect(() => {
    page.onBack = leave;
  });
}
