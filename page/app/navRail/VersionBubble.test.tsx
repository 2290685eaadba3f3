/*
 * Checks when the version bubble shows and goes, and that its refresh button gives way to an alert
 * at the reload limit.
 */
import { fireEvent, render, screen } from '@testing-library/react';
import { afterEach, expect, it, vi } from 'vitest';
import { resetApp } from '@/framework/testing/testApp';
import { recordNavigations } from '@/framework/testing/testWindow';
import { VersionBubble } from './VersionBubble';

afterEach(() => resetApp());

const press = (name: string) => fireEvent.click(screen.getByRole('button', { name }));

it('shows the version bubble each time the flag turns on, and never reloads a fourth time', () => {
  const [onDismiss, alert] = [vi.fn(), vi.fn()];
  vi.stubGlobal('alert', alert);
  const navigations = recordNavigations();
  const { rerender } = render(<VersionBubble hasNewVersion onDismiss={onDismiss} />);
  // Lowers the flag and raises it again, since only that change is news.
  function turnOn() {
    for (const flag of [false, true]) rerender(<VersionBubble hasNewVersion={flag} onDismiss={onDismiss} />);
  }
  // The flag was already on at the first render.
  expect(screen.queryByRole('status')).toBeNull();

  turnOn();
  press('Close');
  expect(onDismiss).toHaveBeenCalledOnce();
  expect(screen.queryByRole('status')).toBeNull();

  turnOn();
  // With 2 stored, the first press reloads and the second is refused, which gives one navigation
  // and one alert.
  sessionStorage.setItem('vz_version_reload_count', '2');
  press('Refresh');
  press('Refresh');
  expect(navigations).toHaveLength(1);
  expect(alert.mock.calls).toEqual([[expect.stringContaining('Ctrl+Shift+R')]]);
});
