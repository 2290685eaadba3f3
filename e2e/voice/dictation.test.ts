/*
 * Tests voice input in the browser: where dictated words land, which keys start and stop a
 * recording, which server transcribes it and what is reported afterwards. The service is told
 * beforehand what to answer, and the tests then compare the field's text, the requests received
 * and, where the microphone is watched, the state of its tracks. Most tests start with consent
 * already stored. The microphone has to be watched before the page loads, so that step wraps the
 * profile before the start.
 */
import { SAMPLE_SPACES } from '@service/sample/sampleIds';
import { expect } from 'vitest';
import { field, open, row, send, start } from '../chat/steps';
import { LAB_MODE, button as meButton, openPersonas, panel } from '../me/steps';
import { closeSettings, openSettings, toggle } from '../settings/steps';
import { startSmallServer } from '../shell/smallServer';
import { test } from '../support/journey';
import { button, chooseInSwitcher, press, shows } from '../support/steps';
import { annWith, dictate, pill, speak, trackStates, watchMicrophone } from './steps';

const MICROPHONE = 'Voice input (Right Alt)';

test('words land at the cursor, and nothing is sent of what was too short, cancelled or left', async ({
  newProfile,
  service,
}) => {
  const page = await start(await watchMicrophone(await newProfile(annWith({}))));
  await service.voice({ say: ['see you'] });
  await open(page, 'Design');
  await button(page, MICROPHONE).waitFor();
  await page.keyboard.type('Well, !');
  // Puts the caret before the exclamation mark, so the words must land inside the text and not at
  // its end.
  await page.keyboard.press('ArrowLeft');
  await dictate(page);
  expect(await field(page).innerText()).toBe('Well, see you!');
  expect((await service.voiceReceived()).transcription).toMatchObject({
    mode: 'append_only',
    channel_type: '2',
    allow_feedback: 'false',
    personal_context: expect.stringContaining('Launch'),
    member_context: expect.stringContaining('Bo Berg'),
  });

  // From here three recordings are dropped in turn: one by Escape, one by leaving the chat, one
  // for being too short.
  await field(page).blur();
  await press(page, MICROPHONE);
  await speak(page);
  await page.keyboard.press('Escape');
  await press(page, MICROPHONE);
  await speak(page);
  await open(page, 'Launch');

  // With the clock fixed, start and stop fall on the same instant, so the recording has no length.
  await page.clock.setFixedTime(Date.now());
  await press(page, MICROPHONE);
  // By key, for while the time stands still a second click would pass for the end of a double click.
  await button(page, 'Click to stop recording').press('Enter');
  await shows(page, 'No speech detected');
  // One track for each of the four recordings. All have ended, so a dropped recording lets go of
  // the microphone too.
  expect(await trackStates(page)).toEqual(['ended', 'ended', 'ended', 'ended']);
  const asked = ['voice/transcribe', 'voice/config', 'user/space/setting'].map((path) => service.requests(path));
  // Only the first dictation was transcribed, and the settings were fetched once for all four.
  expect((await Promise.all(asked)).map(({ length }) => length)).toEqual([1, 1, 1]);
});

test('an edit that runs into the time limit rewrites the selection', async ({ newProfile, service }) => {
  // Nothing below stops the recording, so only this limit can end it.
  await service.voice({ config: { max_duration: 3 } });
  const page = await start(await newProfile(annWith({})));
  await open(page, 'Launch');
  await page.keyboard.type('keep this, fix  that');
  // One step per character: nine presses select exactly "fix  that", both spaces included.
  for (const _ of 'fix  that') await page.keyboard.press('Shift+ArrowLeft');
  await button(page, MICROPHONE).hover();
  await page.getByRole('menuitem', { name: 'Voice edit' }).click();
  await pill(page, 'Voice edit').waitFor();
  await field(page).getByText('keep this, Fix that.', { exact: true }).waitFor();
  // The selection goes to the service as it stands, with its double space.
  expect((await service.voiceReceived()).transcription).toMatchObject({ mode: 'edit_only', context_text: 'fix  that' });
});

test('a held key records, and neither a capital letter nor a release elsewhere does', async ({
  newProfile,
  service,
}) => {
  const page = await watchMicrophone(
    await newProfile(annWith({ shortcutWindows: 'shift-left', speakingMode: 'hold' })),
  );
  await service.voice({ say: [' there'] });
  await page.clock.install();
  await open(await start(page), 'Launch');
  await button(page, 'Voice input (hold Left Shift)').waitFor();
  // From here the page's time moves only through runFor, so how long a key counts as held is exact
  // and does not depend on the machine's speed.
  await page.clock.pauseAt(await page.evaluate(() => Date.now() + 10_000));

  await page.keyboard.down('ShiftLeft');
  // A letter typed while Shift is down makes this a capital, so even 600 ms of holding must not
  // record.
  await page.keyboard.press('H');
  await page.clock.runFor(600);
  await page.keyboard.up('ShiftLeft');
  await page.keyboard.type('ello');
  await page.keyboard.down('ShiftLeft');
  // The focus leaves the field before the key comes up, so the field does not get the release. The
  // hold must not go on counting after that.
  await row(page, 'Launch').focus();
  await page.keyboard.up('ShiftLeft');
  await page.clock.runFor(600);

  await field(page).focus();
  await page.keyboard.down('ShiftLeft');
  await page.clock.runFor(300);
  await button(page, 'Getting ready…').waitFor();
  // speak waits for more than a second of the page's own time, which would never pass with the
  // clock paused.
  await page.clock.resume();
  await speak(page);
  await page.keyboard.up('ShiftLeft');
  await field(page).getByText('Hello there', { exact: true }).waitFor();
  // A single track proves that the two earlier holds never opened the microphone.
  expect(await trackStates(page)).toEqual(['ended']);
});

test('a tapped Shift dictates, and goes on typing, selecting and scrolling', async ({ newProfile, service }) => {
  const page = await watchMicrophone(await newProfile(annWith({ shortcutWindows: 'shift-left' })));
  await service.voice({ say: ['here'] });
  await open(await start(page), 'Launch');
  await button(page, 'Voice input (Left Shift)').waitFor();
  await page.keyboard.press('Shift+H');
  await page.keyboard.type('ello ');
  // Shift with a click and Shift with the wheel are ordinary uses of the key, so like the capital
  // above they must not count as a tap.
  await field(page).click({ modifiers: ['Shift'] });
  await page.keyboard.down('ShiftLeft');
  await page.mouse.wheel(0, 10);
  await page.keyboard.up('ShiftLeft');
  expect(await trackStates(page)).toEqual([]);

  await page.keyboard.press('ShiftLeft');
  await speak(page);
  // Typing goes on during the recording: the T lands in the field first and "here" follows it,
  // which makes "Hello There".
  await page.keyboard.press('Shift+T');
  await page.keyboard.press('ShiftLeft');
  await page.locator('.vz-voice-pill').waitFor({ state: 'detached' });
  expect([await field(page).innerText(), await trackStates(page)]).toEqual(['Hello There', ['ended']]);
});

test('the local server comes first, and is spared once it has turned out to be none', async ({
  newProfile,
  service,
}) => {
  const local = await startSmallServer();
  // The local server has another origin than the page, so the browser lets the page read its
  // answers only with this header.
  const crossOrigin = { 'access-control-allow-origin': '*' };
  local.routes['/'] = (response) => response.writeHead(200, crossOrigin).end();
  local.routes['/hear'] = (response) => response.writeHead(200, crossOrigin).end('{"status":200,"text":"near "}');
  const addresses = { localProbeUrl: `${local.origin}/`, localTranscribeUrl: `${local.origin}/hear` };
  const page = await start(await newProfile(annWith({ localEnabled: true, ...addresses })));
  await service.voice({ say: ['far', 'again'] });
  await open(page, 'Launch');
  await dictate(page);
  expect(await service.requests('voice/transcribe')).toEqual([]);

  // The probe address still answers, but transcription is gone, so the recording has to go to the
  // service instead.
  local.routes['/hear'] = (response) => response.writeHead(404, crossOrigin).end();
  await page.keyboard.press('Control+a');
  await dictate(page);
  // Although all the text was selected, "far" follows "near " and does not replace it.
  expect(await field(page).innerText()).toBe('near far');
  await open(page, 'Bo Berg');
  await dictate(page);
  expect(await field(page).innerText()).toBe('again');
  // One request that was answered and one that got the 404. The dictation in the other chat went
  // straight to the service.
  expect(local.requests.filter(({ path }) => path === '/hear')).toHaveLength(2);

  // With voice turned off at the service there is nothing to fall back on, so the local failure
  // itself is shown.
  await service.voice({ config: { enabled: false } });
  await open(await start(page), 'Launch');
  await dictate(page);
  await shows(page, 'Local transcription failed');
});

test('after consent, feedback pairs a dictation with the message, in that space only', async ({
  newProfile,
  service,
}) => {
  // No settings are passed, so nothing is stored and consent is still to be given.
  const page = await start(await newProfile(annWith()));
  await service.voice({ say: ['see you', 'hello'] });
  await open(page, 'Launch');
  await press(page, 'Voice input');
  await shows(page, 'Voice input is off. Turn it on in Settings, then try again.');
  await openSettings(page, 'Voice input');
  await toggle(page, 'Voice input').click();
  await page.getByRole('checkbox').click();
  await press(page, 'Agree and turn on');
  await toggle(page, 'Local speech recognition').waitFor();
  await closeSettings(page);

  await field(page).click();
  await dictate(page);
  // Makes the sent text differ from the dictated one, so the feedback has two different texts to
  // pair.
  await page.keyboard.type(' soon');
  await page.keyboard.press('Enter');
  await expect
    .poll(() => service.requests('voice/feedback'))
    .toMatchObject([{ path: 'voice/feedback/final', body: { model_text: 'see you', user_text: 'see you soon' } }]);
  expect((await service.requests('voice/feedback'))[0]?.headers).not.toHaveProperty('token');

  await chooseInSwitcher(page, 'Blue Lab');
  const payload = { type: 1, content: 'Hi', space_id: SAMPLE_SPACES.blueLab };
  // Gives Ann a chat in the other space, where she can dictate next.
  await service.message({ from: 'chen', channel_id: 'ann', channel_type: 1, payload });
  await open(page, '陈晨');
  await dictate(page);
  await send(page, 'hello you');
  // Waits until the message has its number. Counting the feedback before that would prove nothing,
  // as the message might still be on its way.
  await page.locator('[data-message-seq]').getByText('hello you').waitFor();
  expect(await service.requests('voice/feedback')).toHaveLength(1);
});

test('whoever dictates beside a message that was begun goes on in the dictated field', async ({
  newProfile,
  service,
}) => {
  const page = await start(await newProfile(annWith({})));
  await service.voice({ say: ['all is'] });
  await open(page, 'Launch');
  await page.getByTestId('summary-chat-panel-header-btn').click();
  await page.getByText('Launch status', { exact: true }).click();
  await press(page, 'Edit');
  const summary = page.getByRole('textbox', { name: 'Edit summary content...' });
  await summary.fill('So .');
  await summary.press('ArrowLeft');
  // The focus moves to the message field, while the summary keeps its caret before the full stop.
  await field(page).click();
  await page.keyboard.type('Well');

  await press(page, 'Voice input');
  await speak(page);
  await press(page, 'Click to stop recording');
  await page.locator('.vz-voice-pill').waitFor({ state: 'detached' });
  // Typed without a click, so this shows where the focus went after the dictation. Enter then
  // breaks the line in the summary and does not send "Well".
  await page.keyboard.type(' done');
  await page.keyboard.press('Enter');
  expect([await summary.inputValue(), await field(page).innerText()]).toEqual(['So all is done\n.', 'Well']);
});

test('a field in a dialog takes dictation at its caret, and Escape ends only the menu or the recording', async ({
  newProfile,
  service,
}) => {
  const page = await newProfile(annWith({}, LAB_MODE));
  await service.voice({ say: ['brief', 'very '] });
  await openPersonas(page);
  await meButton(page, '+ New persona').click();
  await meButton(page, 'Helper helper').click();
  const prompt = page.getByLabel('Reply style prompt (optional)');
  await prompt.fill('Be .');
  await prompt.press('ArrowLeft');
  await meButton(page, 'Voice input').waitFor();
  await dictate(page);
  await page.keyboard.type(' now');
  expect(await prompt.inputValue()).toBe('Be brief now.');

  // Nine presses bring the caret back to just before "brief".
  for (const _ of 'brief now') await page.keyboard.press('ArrowLeft');
  await page.keyboard.press('AltRight');
  await speak(page);
  // Moves the caret during the recording. "very " still lands where the recording began, and the
  // exclamation mark typed afterwards goes to the end.
  await page.keyboard.press('End');
  await page.keyboard.press('AltRight');
  await page.locator('.vz-voice-pill').waitFor({ state: 'detached' });
  await page.keyboard.type('!');
  expect(await prompt.inputValue()).toBe('Be very brief now.!');

  await meButton(page, 'Voice input').hover();
  await page.getByRole('menu').waitFor();
  await page.keyboard.press('Escape');
  await page.getByRole('menu').waitFor({ state: 'detached' });
  // Takes the pointer off the button, so that the next menu is opened by the keyboard.
  await page.mouse.move(0, 0);

  await page.keyboard.press('Tab');
  await page.keyboard.press('ArrowUp');
  await page.locator('[role=menuitem]:focus').waitFor();
  await page.keyboard.press('ArrowDown');
  await page.keyboard.press('Enter');
  await panel(page).getByRole('status', { name: 'Voice input' }).waitFor();
  // Ends the recording only: the button that gets the focus back is still there in the dialog.
  await page.keyboard.press('Escape');
  await meButton(page, 'Voice input').and(page.locator(':focus')).waitFor();
  // The two dictations above. The recording ended by Escape was not sent.
  expect(await service.requests('voice/transcribe')).toHaveLength(2);
});
