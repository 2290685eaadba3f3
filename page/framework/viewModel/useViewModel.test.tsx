/*
 * Exercises the notification path from a view model to its views: the owning view, which also runs
 * after-render steps and mount hooks, and followers, which only subscribe. A plain counter serves
 * as the model, so the drawn text shows which change has reached the document.
 */
import { act, render } from '@testing-library/react';
import { StrictMode } from 'react';
import { expect, it, vi } from 'vitest';
import { Provider } from './Provider';
import { ProviderListener } from './providerListener';
import { useListener } from './useViewModel';

class Counter extends ProviderListener {
  count = 0;
  mounted = false;

  add(afterRender?: () => void) {
    this.count++;
    this.notifyListener(afterRender);
  }

  override didMount() {
    this.mounted = true;
  }

  override didUnMount() {
    this.mounted = false;
  }
}

function Follower({ counter }: { counter: Counter }) {
  useListener(counter);
  return counter.count;
}

/**
 * `create` hands out the test's own counter, so the test can drive it from outside. Strict mode
 * mounts twice in development, so the hooks must bear a repeated mount.
 */
const own = (counter: Counter) =>
  render(<Provider create={() => counter} render={({ count }) => count} />, { wrapper: StrictMode });

it('runs each after-render step once, when the change is in the document', () => {
  const counter = new Counter();
  const { container } = own(counter);
  const seen: unknown[] = [];
  const look = () => seen.push(container.textContent);

  // Both adds are drawn together at revision 2, where the first look reads "2". The second step
  // then adds again, and its look is queued under revision 3, so it waits for the next drawing and
  // reads "3".
  act(() => {
    counter.add(look);
    counter.add(() => counter.add(look));
  });
  // The queue is empty by now, so this drawing adds nothing to `seen`.
  act(() => counter.add());
  expect(seen).toEqual(['2', '3']);
});

it("an owner that unmounts leaves the other views' subscriptions in place", () => {
  const counter = new Counter();
  const owner = own(counter);
  const follower = render(<Follower counter={counter} />);
  expect(counter.mounted).toBe(true);

  // Unmounting takes away the owner's own callback and subscription, not the whole set of
  // listeners.
  owner.unmount();
  act(() => counter.add());
  expect([counter.mounted, follower.container.textContent]).toEqual([false, '1']);
});

it('a subscriber that throws does not stop the next', () => {
  const counter = new Counter();
  const next = vi.fn();
  counter.addListener(() => {
    throw new Error('broken view');
  });
  counter.addListener(next);
  counter.add();
  expect(next).toHaveBeenCalledOnce();
});
