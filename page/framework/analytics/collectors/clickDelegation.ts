/*
 * Turns clicks, form submits and activating key presses anywhere in the document into tracked
 * events. Each activation first looks upwards for the nearest element with `data-track`; the rule
 * table is asked only when there is none, by test id first and by its loose rules last. The
 * matched element supplies the data attributes that go out with the event. Installing returns the
 * function that removes the listeners.
 */
import { guarded } from '../guarded';
import {
  type Activation,
  buildIndex,
  matchRoute,
  TRACK_RULES,
  type TrackIndex,
  type TrackRule,
} from '../rules/trackRules';
import { collectDatasetProps } from './datasetProps';
import type { Tracker } from './tracker';

const ACTIVATING_KEYS = new Set(['Enter', ' ', 'Spacebar']);
/** These answer a key with a click of their own, which would count twice. */
const ACTIVATES_NATIVELY = 'button, input, select, textarea, summary, a[href]';

interface Match {
  element: Element;
  rule: TrackRule;
}

export function installClickDelegation(tracker: Tracker, rules: readonly TrackRule[] = TRACK_RULES): () => void {
  const index = buildIndex(rules);

  function onActivation(event: Event, kind: Activation) {
    const { target } = event;
    if (!(target instanceof Element)) return;
    // `matches` looks at the target alone, so a focused button inside a tracked row is skipped
    // here while a plain element in the same row counts.
    if (event instanceof KeyboardEvent && (!ACTIVATING_KEYS.has(event.key) || target.matches(ACTIVATES_NATIVELY)))
      return;
    const match = resolveByAttribute(target) ?? resolveByRules(target, kind, index);
    if (!match || isTrackIgnored(target, match.element)) return;
    tracker.track(match.rule.event, { ...match.rule.props, ...collectDatasetProps(match.element) });
  }

  const listeners = new AbortController();
  for (const kind of ['click', 'submit', 'keydown'] as const) {
    // Capturing at the document comes before the handlers on the page's own elements, so a
    // `stopPropagation` in those can't hide the activation.
    const options = { capture: true, signal: listeners.signal };
    document.addEventListener(kind, (event) => guarded(() => onActivation(event, kind)), options);
  }
  return () => listeners.abort();
}

function resolveByAttribute(target: Element): Match | undefined {
  const element = target.closest('[data-track]');
  return element ? { element, rule: { event: element.getAttribute('data-track') ?? '' } } : undefined;
}

function resolveByRules(target: Element, kind: Activation, index: TrackIndex): Match | undefined {
  const upwards = selfAndAncestors(target);
  const applies = (rule: TrackRule, element: Element) =>
    matchRoute(rule.route, location.pathname) &&
    (!rule.on || rule.on === kind) &&
    (!rule.role || rule.role === element.getAttribute('role')) &&
    (!rule.closestTestid || selfAndAncestors(element).some((above) => testidOf(above) === rule.closestTestid));

  for (const element of upwards) {
    const testid = testidOf(element);
    const [rule, ...others] = index.byTestid.get(testid)?.filter((candidate) => applies(candidate, element)) ?? [];
    if (!rule) continue;
    if (others.length > 0) console.warn(`[Zoz] ${others.length + 1} rules match "${testid}"; using "${rule.event}"`);
    return { element, rule };
  }
  for (const rule of index.loose) {
    // Here the table order decides before nearness does, and a loose rule without a role never
    // matches.
    const element = rule.role && upwards.find((candidate) => applies(rule, candidate));
    if (element) return { element, rule };
  }
  return undefined;
}

function isTrackIgnored(target: Element, tracked: Element): boolean {
  const region = target.closest('[data-track-ignore]');
  // A region counts only strictly inside the tracked element; one that is the tracked element or
  // encloses it doesn't silence it.
  return region !== null && region !== tracked && tracked.contains(region);
}

const testidOf = (element: Element) => element.getAttribute('data-testid') ?? '';

function selfAndAncestors(element: Element): Element[] {
  return element.parentElement ? [element, ...selfAndAncestors(element.parentElement)] : [element];
}
