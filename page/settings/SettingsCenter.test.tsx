import { fireEvent, render, screen } from '@testing-library/react';
import { expect, it } from 'vitest';
import { InputEdit } from '@/framework/controls/InputEdit';
import { SettingsCenter } from './SettingsCenter';
import '@/framework/leaving/askToLeave';
import '@/framework/leaving/guardPageEnd';
import './SettingsPage';

const press = (name: string) => fireEvent.click(screen.getByRole('button', { name }));

it.each(['General', 'Manage'])('asks before "%s" leads away from what is typed', async (entry) => {
  const nothing = () => {};
  render(
    <SettingsCenter
      profile={<InputEdit />}
      aboutUpdateStatus={{ status: 'skipped' }}
      onAbout={nothing}
      onSecretsClosed={nothing}
      onClose={nothing}
    />,
  );
  press('Account and security');
  fireEvent.change(await screen.findByRole('textbox'), { target: { value: 'Ann Le' } });
  press(entry);
  await screen.findByText('Leave unfinished work?');
  expect(screen.getByRole('textbox')).toHaveProperty('value', 'Ann Le');
});
