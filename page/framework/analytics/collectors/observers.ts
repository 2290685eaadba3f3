/*
 * Reports which kept page is displayed and which elements marked with `data-track-view` have
 * appeared, both by way of mutation observers. Page reports are tied to the layout container, and
 * an observer on the whole body finds that container again when it is replaced. Since mutation
 * observers tell only of later changes, each installer also scans what is in the document already.
 */
import { guarded } from '../guarded';
import { collectDatasetProps } from './datasetProps';
import type { Tracker } from './tracker';

const PAGE_CONTAINER = '.vz-layout-content-left';

function matchesWithin(root: Node, selector: string): HTMLElement[] {
  if (!(root instanceof HTMLElement)) return [];
  // `querySelectorAll` finds descendants only, so the root has to be tested by itself.
  return [...(root.matches(selector) ? [root] : []), ...root.querySelectorAll<HTMLElement>(selector)];
}

function observer(onRecord: (record: MutationRecord) => void): MutationObserver {
  return new MutationObserver((records) => guarded(() => records.forEach(onRecord)));
}

function reportIfShown(tracker: Tracker, node: Node): void {
  if (node instanceof HTMLElement && node.dataset.pageId && node.style.display === 'block') {
    tracker.pageView(node.dataset.pageId);
  }
}

export function reportShownPages(tracker: Tracker, root: Node): void {
  for (const page of matchesWithin(root, '[data-page-id]')) reportIfShown(tracker, page);
}

/** Follows which of the main window's kept pages is shown, also when the layout around them is rebuilt. */
export function installPageObserver(tracker: Tracker): () => void {
  let watched: Element | undefined;
  const pageObserver = observer(({ type, target, addedNodes }) => {
    if (type === 'attributes') reportIfShown(tracker, target);
    for (const added of addedNodes) reportShownPages(tracker, added);
  });

  function watchContainer() {
    const container = document.querySelector(PAGE_CONTAINER);
    // The body observer fires for any added or removed node; without this check each such change
    // would report the shown page again.
    if (!container || container === watched) return;
    watched = container;
    // An observer can hold several targets, so the replaced container must be let go before the
    // new one is watched.
    pageObserver.disconnect();
    pageObserver.observe(container, { subtree: true, childList: true, attributes: true, attributeFilter: ['style'] });
    reportShownPages(tracker, container);
  }

  const pageBootObserver = new MutationObserver(() => guarded(watchContainer));
  pageBootObserver.observe(document.body, { subtree: true, childList: true });
  watchContainer();
  return () => {
    pageBootObserver.disconnect();
    pageObserver.disconnect();
  };
}

/** Reports each element with `data-track-view` once. A hidden one isn't remembered, so it counts when it comes again. */
export function createExposureReporter(tracker: Tracker): (root: Node) => void {
  const seenViews = new WeakSet<Element>();
  return (root) => {
    for (const element of matchesWithin(root, '[data-track-view]')) {
      const event = element.dataset.trackView;
      // An element is remembered only after passing all these checks, so one met while tracking is
      // disabled can still be reported by a later scan.
      if (!event || !tracker.isEnabled() || seenViews.has(element) || isHiddenByDisplay(element)) continue;
      seenViews.add(element);
      tracker.track(event, collectDatasetProps(element));
    }
  };
}

export function installExposureObserver(reportExposures: (root: Node) => void): () => void {
  const exposureObserver = observer(({ addedNodes }) => addedNodes.forEach(reportExposures));
  exposureObserver.observe(document.body, { subtree: true, childList: true });
  reportExposures(document.body);
  return () => exposureObserver.disconnect();
}

/**
 * Reads inline styles only, on the element and up through its ancestors, so anything inside a page
 * kept with `display: none` counts as hidden.
 */
function isHiddenByDisplay(element: HTMLElement | null): boolean {
  return element !== null && (element.style.display === 'none' || isHiddenByDisplay(element.parentElement));
}
