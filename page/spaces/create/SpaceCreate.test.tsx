/*
 * Drives the create dialog through its rendered controls, signed in against a test service, and
 * checks three sides: what the service received, what the host callbacks were told, and what the
 * form holds afterwards. A shared helper signs in, renders and hands back the callbacks as spies.
 * Faults and spies on the service are set before the press whose request they are meant to hit.
 */
import { fireEvent, render, screen } from '@testing-library/react';
import { StrictMode } from 'react';
import { expect, it, vi } from 'vitest';
import '@/framework/leaving/guardPageEnd';
import { signInAgainst } from '@/framework/testing/serviceApp';
import { SpaceService } from '@/im/spaces/spaceService';
import { button, press, serveSpaces, type } from '../testing/spaceScreens';
import { SpaceCreate } from './SpaceCreate';

const service = serveSpaces();

/**
 * `visible` stays true because the spies hide nothing. The dialog is therefore still on screen
 * after `onClose`, and the tests can look at the form it left behind.
 */
async function openDialog() {
  await signInAgainst(service(), 'nora');
  const host = { onClose: vi.fn(), onSuccess: vi.fn() };
  render(<SpaceCreate visible {...host} />, { wrapper: StrictMode });
  return host;
}

// The first Enter meets a name of two blanks, which trims to nothing, so `create` complains before
// any request is sent.
it('creates one space from the trimmed form, cannot be closed meanwhile, and starts empty the next time', async () => {
  const { onClose, onSuccess } = await openDialog();
  fireEvent.keyDown(type('Name', '  '), { key: 'Enter' });
  await screen.findByText('Please enter an organization name');

  const name = type('Name', ' Studio ');
  type('Description', ' Ours ');
  fireEvent.click(screen.getByRole('checkbox'));
  // All three keys land before the service answers. The first Enter sets `busy` synchronously, the
  // second returns at the `busy` check in `submit`, and Escape finds no cancel handler.
  for (const key of ['Enter', 'Enter', 'Escape']) fireEvent.keyDown(name, { key });
  await screen.findByRole('dialog', { name: 'Invite members' });

  const requests = await service().requests('space/create');
  // A single body shows that neither the blank name nor the second Enter sent anything. The ticked
  // checkbox arrives as join mode 1.
  expect(requests.map(({ body }) => body)).toEqual([{ name: 'Studio', description: 'Ours', join_mode: 1 }]);
  const [space] = await SpaceService.shared.getMySpaces();
  expect(onSuccess).toHaveBeenCalledExactlyOnceWith(space?.space_id);
  expect(onClose).not.toHaveBeenCalled();

  // The link has not been copied, so Escape only raises the question. The host hears of the
  // closing after the user insists.
  fireEvent.keyDown(document, { key: 'Escape' });
  await screen.findByText('An invite link that is not copied');
  expect(onClose).not.toHaveBeenCalled();
  press('Leave anyway');
  expect(onClose).toHaveBeenCalledOnce();
  expect(screen.getByRole('textbox', { name: 'Name' })).toHaveValue('');
  expect(screen.getByRole('checkbox')).not.toBeChecked();
});

// A description alone already makes the form differ from its initial state, so closing has to ask
// even though nothing could be created yet.
it('asks before a description goes that has no name yet', async () => {
  const { onClose } = await openDialog();
  type('Description', 'Ours');
  fireEvent.keyDown(document, { key: 'Escape' });
  await screen.findByText('Leave unfinished work?');
  expect(onClose).not.toHaveBeenCalled();
  press('Leave anyway');
  expect(onClose).toHaveBeenCalledOnce();
});

it('keeps the form when the service refuses', async () => {
  await service().fault({ path: 'space/create', status: 400, body: { msg: 'That name is taken' } });
  const { onSuccess } = await openDialog();
  const name = type('Name', 'Studio');
  press('Create');
  expect(await screen.findByRole('alert')).toHaveTextContent('That name is taken');
  expect(name).toHaveValue('Studio');
  // `settle` clears `busy` on a failure too, and the failure callback leaves the form alone, so
  // the user can correct the name and press again.
  expect(button('Create')).toBeEnabled();
  expect(onSuccess).not.toHaveBeenCalled();
});

it('reports the new space although its invitation failed', async () => {
  // Only the invitation fails; the space itself is still created by the service. The view model
  // turns this rejection into a missing link, so the request as a whole counts as fulfilled.
  vi.spyOn(SpaceService.shared, 'createInvite').mockRejectedValue(new Error('No invitations today'));
  const { onClose, onSuccess } = await openDialog();
  const name = type('Name', 'Studio');
  press('Create');
  expect(await screen.findByRole('alert')).toHaveTextContent('Failed to generate invite link');

  const spaces = await SpaceService.shared.getMySpaces();
  // Comparing whole lists demands one call for each space the user now has, in the form [[id]] for
  // a single space.
  expect(onSuccess.mock.calls).toEqual(spaces.map(({ space_id }) => [space_id]));
  expect(onClose).toHaveBeenCalledOnce();
  // With no link to show, the form was never replaced by the invite view, so the input found
  // earlier is still the one on screen.
  expect(name).toHaveValue('');
});
