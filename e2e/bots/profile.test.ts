/*
 * Four journeys through the profile of a bot: as a member who befriends it, as its creator who
 * edits it, after a failed load, and as its creator who reads the report of its agent. Most begin
 * with meetPilot and openPilot, which put a line from Pilot into Ops and open the profile from it.
 * Faults and aborted requests come before the step that they disturb, and the same step is then
 * repeated to show that nothing was lost.
 */
import { SAMPLE_SPACES } from '@service/sample/sampleIds';
import { expect } from 'vitest';
import { start } from '../chat/steps';
import { test } from '../support/journey';
import { button, field, heading, menu, press, shows } from '../support/steps';
import { buttonIn, hasFocus, meetPilot, openPilot, profile } from './botSteps';

test('a member befriends a bot, names it and opens its chat', async ({ newProfile, service }) => {
  const tom = await meetPilot(await newProfile({ user: 'tom' }), service);
  await openPilot(tom);
  await profile(tom).getByText('Ivy Park').waitFor();
  await profile(tom).getByRole('region', { name: 'Commands' }).getByText('/form').waitFor();
  // Counting doesn't wait, so this comes after the commands are shown. Before that, the buttons of
  // a creator could be missing just because the profile was still loading.
  expect(
    await profile(tom)
      .getByRole('button', { name: /Edit description|Change avatar|Bot Management/ })
      .count(),
  ).toBe(0);

  await press(tom, 'Add friend');
  expect(await field(tom, 'Application message').inputValue()).toBe('I want to use Pilot');
  await press(tom, 'Send application');
  await shows(tom, 'Friend request sent');
  expect(await service.requests('friend/apply')).toContainEqual(
    expect.objectContaining({ body: expect.objectContaining({ to_uid: 'pilot', space_id: SAMPLE_SPACES.workshop }) }),
  );

  // What is typed while the friendship is being checked stays.
  await press(tom, 'Edit remark');
  await field(tom, 'Remark').fill(' Copilot ');
  // This button appears when the friendship is confirmed. Pressing Enter before that would not
  // show whether the typed remark outlives the update.
  await button(tom, 'Send message').waitFor();
  await field(tom, 'Remark').press('Enter');
  await heading(tom, 'Copilot').waitFor();
  await profile(tom).getByRole('group', { name: 'Nickname' }).getByText('Pilot').waitFor();

  await press(tom, 'Send message');
  await tom.getByRole('region', { name: 'Copilot', exact: true }).waitFor();
  // Tom is not the creator, so no report of the agent may even be asked for.
  expect(await service.requests('agent-cards/')).toEqual([]);
});

test('the creator changes description and picture, and a failure loses neither', async ({ newProfile, service }) => {
  const ivy = await meetPilot(await newProfile({ user: 'ivy' }), service);
  await openPilot(ivy);
  await press(ivy, 'Edit description');
  await field(ivy, 'Description').fill('Flies **low**');
  // Fails once, so the second Save succeeds with the text that stayed in the field.
  await service.fault({ method: 'PUT', path: 'robot/pilot/description', status: 500, times: 1 });
  await press(ivy, 'Save');
  await shows(ivy, 'Failed to update description');
  expect(await field(ivy, 'Description').inputValue()).toBe('Flies **low**');
  await press(ivy, 'Save');
  await shows(ivy, 'Description updated');
  // The description is drawn as Markdown: "Flies **low**" was typed, and the stars are gone here.
  await profile(ivy).getByText('Flies low').waitFor();
  expect(await hasFocus(button(ivy, 'Edit description'))).toBe(true);

  // A screenshot of the profile is a real PNG, so no picture has to be kept for the test.
  const picture = { name: 'pilot.png', mimeType: 'image/png', buffer: await profile(ivy).screenshot() };
  const crop = ivy.getByRole('dialog', { name: 'Crop avatar' });
  await service.fault({ method: 'POST', path: 'users/pilot/avatar', status: 500, times: 1 });
  await profile(ivy).locator('input[type=file]').setInputFiles(picture);
  // Save does nothing until the picture is drawn.
  const centreAlpha = (canvas: HTMLCanvasElement) =>
    canvas.getContext('2d')?.getImageData(canvas.width / 2, canvas.height / 2, 1, 1).data[3];
  // An empty canvas is transparent, with an alpha of 0. At 255 the picture covers the centre.
  await expect.poll(() => crop.locator('canvas').evaluate(centreAlpha)).toBe(255);
  await buttonIn(crop, 'Save').click();
  await shows(ivy, 'Failed to upload avatar. Please try again.');
  // The picture isn't chosen again: the crop dialog has to keep it after the failure.
  await buttonIn(crop, 'Save').click();
  await shows(ivy, 'Avatar updated');
  const shown = await button(ivy, 'Change avatar').locator('img').getAttribute('src');
  // The request shares the cookies of the page, and its type tells that the address shown now
  // leads to the uploaded PNG.
  expect((await ivy.request.get(shown ?? '')).headers()['content-type']).toBe('image/png');
});

test('a profile that failed to load is whole when it is opened again', async ({ newProfile }) => {
  const ivy = await start(await newProfile({ user: 'ivy' }));
  // Matches users/dormant at its end or before a query, and all below channels/dormant/. Other
  // addresses below users/dormant/, such as a picture, still get through.
  await ivy.route(/\/(users\/dormant(\?|$)|channels\/dormant\/)/, (route) => route.abort());
  await menu(ivy, 'Contacts').click();
  await ivy.getByRole('searchbox').fill('Dormant');
  const dormant = ivy.getByRole('button', { name: /Dormant/ }).first();
  await dormant.click();
  // Without its data the profile falls back to the id in small letters. The match is exact, so
  // "Dormant" would not do.
  await profile(ivy).getByRole('heading', { name: 'dormant', exact: true }).waitFor();
  await ivy.keyboard.press('Escape');

  // From here on requests are answered, and the second click has to ask again instead of showing
  // the failure it met before.
  await ivy.unrouteAll();
  await dormant.click();
  await shows(ivy, 'Agent information not reported');
  expect(await button(ivy, 'View claw info').isDisabled()).toBe(true);
});

test('the creator reads the report of the agent', async ({ newProfile, service }) => {
  const ivy = await meetPilot(await newProfile({ user: 'ivy' }), service);
  await openPilot(ivy);
  await shows(ivy, 'Agent information reported');
  await press(ivy, 'View claw info');
  const agent = ivy.getByRole('dialog', { name: 'Pilot' });
  await agent.getByText('182.4 GB').waitFor();
  await agent.getByText('Latency 12.50ms').waitFor();

  await agent.getByRole('tab', { name: 'Session info' }).click();
  await agent.getByText('Ops (ops)').click();
  await agent.getByText('agent:pilot:group:ops').waitFor();

  await agent.getByRole('tab', { name: 'Core files' }).click();
  await agent.getByRole('region', { name: 'IDENTITY.md' }).getByRole('heading', { name: 'Manner' }).waitFor();
  // The wait begins before the click, or a quick request would be missed.
  const asked = ivy.waitForRequest(/\/files\/memory/);
  await agent.getByRole('button', { name: /day one/ }).click();
  // The path is sent as one segment: "memory/day one.md" becomes memory%2Fday%20one.md, where a
  // bare slash would make it two.
  expect((await asked).url()).toMatch(/\/agent-cards\/pilot\/files\/memory%2Fday%20one\.md$/);
  // Finding the tag as text shows that the file was not taken as markup.
  await agent.getByText('<script>alert(1)</script>').waitFor();

  await ivy.keyboard.press('Escape');
  expect(await hasFocus(button(ivy, 'View claw info'))).toBe(true);
});
