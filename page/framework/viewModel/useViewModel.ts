import { useCallback, useEffect, useLayoutEffect, useState, useSyncExternalStore } from 'react';
import { subscribeBus } from '../app/bus';
import type { ProviderListener } from './providerListener';

/** Draws the view again whenever a view model that somebody else owns notifies. Answers its revision. */
export function useListener(viewModel: ProviderListener): number {
  const subscribe = useCallback((onChange: () => void) => viewModel.addListener(onChange), [viewModel]);
  return useSyncExternalStore(subscribe, () => viewModel.notifyRevision);
}

/** Creates a view model for the life of the view, follows it, and tells it of mounting and unmounting. */
export function useViewModel<ViewModel extends ProviderListener>(create: () => ViewModel): ViewModel {
  const [viewModel] = useState(create);
  const [waiting] = useState<{ revision: number; run: () => void }[]>([]);
  const drawnRevision = useListener(viewModel);

  // Listening starts before the children's effects, which may already notify.
  useLayoutEffect(
    () =>
      viewModel.listen((run) => {
        if (run) waiting.push({ revision: viewModel.notifyRevision, run });
      }),
    [viewModel, waiting],
  );

  // Before the paint, so that a scroll position set there never flickers.
  useLayoutEffect(() => {
    while (waiting[0] && waiting[0].revision <= drawnRevision) waiting.shift()?.run();
  }, [drawnRevision, waiting]);

  useEffect(() => {
    viewModel.didMount();
    const stopRenewing = subscribeBus('vz:outdated', () => viewModel.renew?.());
    return () => {
      stopRenewing();
      viewModel.didUnMount();
    };
  }, [viewModel]);

  return viewModel;
}
