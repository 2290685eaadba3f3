import { fireEvent, render, screen } from '@testing-library/react';
import { expect, it } from 'vitest';
import { SpaceAvatar } from './SpaceAvatar';

it.each([
  ['acme', 'A'],
  ['🚀 Launch', '🚀'],
  ['', ''],
])('gives "%s" its initial and a colour', (name, initial) => {
  const { container } = render(<SpaceAvatar name={name} />);
  expect(container.textContent).toBe(initial);
  expect(container.innerHTML).toMatch(/--vz-avatar-\d/);
});

it('falls back to the initial when the logo does not load', () => {
  render(<SpaceAvatar name="Acme" logo="data:," />);
  fireEvent.error(screen.getByAltText('Acme'));
  expect(screen.getByRole('img', { name: 'Acme' })).toHaveTextContent('A');
});
