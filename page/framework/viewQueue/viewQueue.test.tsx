/*
 * Checks the view queue at three levels: `ViewStack` alone, `VZViewQueue` in the DOM, and
 * `RoutePage` with its header. The stack cases compare snapshots right after the operations. The
 * rendered ones drive the stack or route inside `act` and end slides by hand or by timeout.
 */
import { act, fireEvent, render, screen } from '@testing-library/react';
import { describe, expect, it, vi } from 'vitest';
import { RoutePage } from './RoutePage';
import type { RouteContext } from './routeContext';
import { VZViewQueue } from './VZViewQueue';
import { ViewStack, VZViewQueueStatus } from './viewStack';

const { Normal, Push, Pop } = VZViewQueueStatus;
const button = (name: string) => screen.getByRole('button', { name });

describe('ViewStack', () => {
  // Each case starts with A and B; a pop is still sliding when the next operation comes.
  const callTwice = (close: () => void) => [close(), close()];
  // Columns: name, operations, views bottom first, status, `viewCount()`. In "pop, push" the pop
  // leaves AB sliding; the push first drops B, then adds C, which gives AC, Push and 2.
  it.each<[string, (stack: ViewStack) => unknown, string, VZViewQueueStatus, number]>([
    ['pop', (s) => s.pop(), 'AB', Pop, 1],
    ['pop, push', (s) => [s.pop(), s.push('C')], 'AC', Push, 2],
    ['push, and that view closed twice', (s) => callTwice(s.push('C')), 'ABC', Pop, 2],
    ['pop, pop', (s) => [s.pop(), s.pop()], 'A', Pop, 0],
    ['one pop too many', (s) => [s.pop(), s.pop(), s.pop(), s.animationEnd()], '', Normal, 0],
    ['pop, replace', (s) => [s.pop(), s.replace('C')], 'C', Normal, 1],
    ['pop, popToRoot, replace', (s) => [s.pop(), s.popToRoot(), s.replace('C'), s.animationEnd()], 'C', Normal, 1],
    ['replace', (s) => s.replace('C'), 'AC', Normal, 2],
    ['replaceToRoot', (s) => s.replaceToRoot('C'), 'C', Normal, 1],
    ['replaceToRoot when empty', (s) => [s.popToRoot(), s.replaceToRoot('C')], 'C', Push, 1],
  ])('%s', (_name, operate, views, status, count) => {
    // The flag matters only to `replaceToRoot`, and only on an empty stack: with A at the bottom
    // the result is Normal, after `popToRoot` it is Push.
    const stack = new ViewStack({ animateFirstRoute: true });
    stack.push('A');
    stack.push('B');
    operate(stack);
    expect(
      stack
        .getSnapshot()
        .queues.map(({ view }) => view)
        .join(''),
    ).toBe(views);
    // The count leaves out a view that is sliding out, so a single pop shows AB but counts 1.
    expect([stack.getSnapshot().status, stack.viewCount()]).toEqual([status, count]);
  });
});

describe('VZViewQueue', () => {
  function mount() {
    const stack = new ViewStack();
    render(
      <VZViewQueue stack={stack}>
        <button type="button">Base</button>
      </VZViewQueue>,
    );
    return stack;
  }

  it('removes a popped view at the end of its own slide, and gives the focus back to the view beneath', () => {
    const stack = mount();
    const base = button('Base');
    base.focus();
    act(() => stack.push(<button type="button">Pushed</button>));
    expect(base.parentElement).toHaveAttribute('inert');
    const pushed = button('Pushed');
    pushed.focus();

    const counts: number[] = [];
    stack.addRouteListener(() => counts.push(stack.viewCount()));
    act(() => stack.pop());
    // This event bubbles from the button up to its layer, which ignores it because the target is
    // not the layer itself.
    fireEvent.animationEnd(pushed);
    expect(pushed).toBeInTheDocument();
    fireEvent.animationEnd(pushed.parentElement as Element);
    expect(pushed).not.toBeInTheDocument();
    // One call for the start of the pop and one for its end; the count is 0 both times.
    expect(counts).toEqual([0, 0]);
    expect(base).toHaveFocus();
  });

  it('does not hand the state of a leaving view to the one pushed in its place', () => {
    const stack = mount();
    act(() => stack.push(<input defaultValue="old" />));
    fireEvent.change(screen.getByRole('textbox'), { target: { value: 'typed' } });
    act(() => stack.pop());
    // The old input is still sliding out. The new layer gets a fresh key, so React mounts a new
    // input instead of keeping "typed".
    act(() => stack.push(<input defaultValue="new" />));
    expect(screen.getByRole('textbox')).toHaveValue('new');
  });
});

it('RoutePage keeps its header in step with its views, also when no animation ever ends', () => {
  vi.useFakeTimers();
  const [onClose, onFinish] = [vi.fn(), vi.fn()];
  let route: RouteContext | undefined;
  const { container } = render(
    <RoutePage
      title="Settings"
      onClose={onClose}
      render={(context) => {
        route = context;
        return null;
      }}
    />,
  );

  act(() =>
    route?.push('[list]', {
      title: 'Members',
      showFinishButton: true,
      onFinish,
      // Runs during `push`, before the view is on the stack, and gets the route context itself, so
      // the button is disabled from the start.
      onFinishContext: (done) => done.disable(true),
    }),
  );
  expect(button('Done')).toBeDisabled();
  act(() => route?.disable(false));
  fireEvent.click(button('Done'));
  expect(onFinish).toHaveBeenCalledOnce();

  act(() => route?.push('[person]', { title: 'Ann' }));
  // The covered list stays in the DOM, and Ann's config asks for no Done button.
  expect(container.textContent).toBe('Ann[list][person]');
  fireEvent.click(button('Back'));
  // Goes past the 300 ms after which the queue ends a slide by itself.
  act(() => vi.advanceTimersByTime(500));
  expect(container.textContent).toBe('MembersDone[list]');

  fireEvent.click(button('Back'));
  act(() => vi.advanceTimersByTime(500));
  expect(container.textContent).toBe('Settings');
  expect(onClose).not.toHaveBeenCalled();
  fireEvent.click(button('Close'));
  expect(onClose).toHaveBeenCalledOnce();
});
