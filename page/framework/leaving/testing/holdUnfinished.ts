import { onTestFinished } from 'vitest';
import { rightPane } from '../places';
// Fetched beforehand, so that no test waits for late code.
import '../askToLeave';
import '../guardPageEnd';

/**
 * Leaves something unfinished in the right pane for the length of the test. Answers the ways out that wait for it, which
 * fill up as they are asked for.
 */
export function holdUnfinished(place = rightPane): (() => void)[] {
  const waiting: (() => void)[] = [];
  const release = place.hold({
    name: 'base.leaving.form',
    isUnfinished: () => true,
    ask(leave) {
      waiting.push(leave);
      return undefined;
    },
  });
  onTestFinished(release);
  return waiting;
}
