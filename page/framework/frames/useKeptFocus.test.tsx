import { fireEvent, render, screen } from '@testing-library/react';
import { useRef } from 'react';
import { expect, it, vi } from 'vitest';
import { useKeptFocus } from './useKeptFocus';

function Place({ onThief }: { onThief(): void }) {
  const frame = useRef<HTMLIFrameElement>(null);
  useKeptFocus(frame, onThief);
  return (
    <>
      <input />
      <iframe ref={frame} title="File" srcDoc="" />
    </>
  );
}

// No browser that a journey drives can be away.
it('gives a field the focus back that a frame took while the window was away, and blames nobody', async () => {
  const onThief = vi.fn();
  render(<Place onThief={onThief} />);
  const field = screen.getByRole('textbox');
  const hasFocus = vi.spyOn(document, 'hasFocus');
  for (let times = 0; times < 10; times++) {
    field.focus();
    hasFocus.mockReturnValue(false);
    fireEvent.focusOut(field);
    await new Promise((resolve) => setTimeout(resolve, 10));
    // Nothing tells of this.
    const focused = vi.spyOn(document, 'activeElement', 'get').mockReturnValue(screen.getByTitle('File'));
    const taken = vi.spyOn(field, 'focus');
    hasFocus.mockReturnValue(true);
    await vi.waitFor(() => expect(taken).toHaveBeenCalled());
    focused.mockRestore();
    taken.mockRestore();
  }
  expect(onThief).not.toHaveBeenCalled();
});

// Firefox lets a frame take the focus back while it loses it, unless it is hidden. No journey runs there.
it('hides a frame that has the focus from a press beside it until the next drawing', async () => {
  render(<Place onThief={() => {}} />);
  const frame = screen.getByTitle('File');
  const { style } = frame;
  frame.focus();
  fireEvent.mouseDown(screen.getByRole('textbox'));
  expect(style.visibility).toBe('hidden');
  await vi.waitFor(() => expect(style.visibility).toBe(''));
});
