/*
 * Checks when the settings centre gives way: to the chat of a clicked notification, and to another
 * page only after asking about unfinished input.
 */
import { fireEvent, render, screen } from '@testing-library/react';
import { expect, it, vi } from 'vitest';
import { bus } from '@/framework/app/bus';
import { InputEdit } from '@/framework/controls/InputEdit';
import { wholePage } from '@/framework/leaving/places';
import { PlaceContext } from '@/framework/leaving/useUnfinishedWork';
import { SettingsCenter } from './SettingsCenter';
import '@/framework/leaving/askToLeave';
import '@/framework/leaving/guardPageEnd';
import './SettingsPage';

const press = (name: string) => fireEvent.click(screen.getByRole('button', { name }));

/**
 * The profile is a bare editable field, so the account page has something to leave unfinished.
 * Returns the spy that tells whether the centre asked to be closed.
 */
function open(): () => void {
  const nothing = () => {};
  const onClose = vi.fn();
  render(
    <PlaceContext value={wholePage}>
      <SettingsCenter
        profile={<InputEdit />}
        aboutUpdateStatus={{ status: 'skipped' }}
        onAbout={nothing}
        onSecretsClosed={nothing}
        onClose={onClose}
      />
    </PlaceContext>,
  );
  return onClose;
}

// Neither a shown chat nor a click is enough by itself. Only the chat shown after the click closes
// the centre, and just once.
it('makes way for the chat of a clicked notification, but for no other', () => {
  const onClose = open();
  bus.emit('vz:conversation-shown');
  bus.emit('vz:notification-clicked');
  expect(onClose).not.toHaveBeenCalled();
  bus.emit('vz:conversation-shown');
  expect(onClose).toHaveBeenCalledOnce();
});

// The account page comes late, so its field is awaited. While the question stands, the page and
// the typed value must both still be there.
it.each(['General', 'Manage'])('asks before "%s" leads away from what is typed', async (entry) => {
  open();
  press('Account and security');
  fireEvent.change(await screen.findByRole('textbox'), { target: { value: 'Ann Le' } });
  press(entry);
  await screen.findByText('Leave unfinished work?');
  expect(screen.getByRole('textbox')).toHaveProperty('value', 'Ann Le');
});
