/*
 * Binds the collectors to one tracker, with a single exposure reporter shared by the observer and
 * the rescan, so that an element reported by one isn't reported again by the other.
 */
import { guarded } from '../guarded';
import { installClickDelegation } from './clickDelegation';
import { installHttpWrap } from './httpWrap';
import { createExposureReporter, installExposureObserver, installPageObserver, reportShownPages } from './observers';
import type { Collectors, Tracker } from './tracker';

export function createCollectors(tracker: Tracker): Collectors {
  const reportExposures = createExposureReporter(tracker);
  const installers = [
    () => installClickDelegation(tracker),
    () => installPageObserver(tracker),
    () => installExposureObserver(reportExposures),
    () => installHttpWrap(tracker),
  ];
  /** By position; a collector that failed to install has none and is tried again. */
  let removals: ((() => void) | undefined)[] = [];

  return {
    install() {
      removals = installers.map((install, at) => removals[at] ?? guarded(install));
    },
    rescanCurrent() {
      reportShownPages(tracker, document.body);
      reportExposures(document.body);
    },
    uninstall() {
      // `splice(0)` empties the list while handing it over, so a second `uninstall` removes
      // nothing and a later `install` starts afresh.
      for (const remove of removals.splice(0)) remove?.();
    },
  };
}
