/*
 * Goes through the settings of the browser version and checks what each change leaves in local
 * storage or sends to the service. Steps build on each other within a test: pages are visited in
 * turn in one open dialog, and faults that strike once show a failure before the same action
 * succeeds. The longest test follows voice input from its terms, over a failed save, to its
 * connection fields.
 */
import { expect } from 'vitest';
import { start } from '../chat/steps';
import { bodiesSent } from '../me/steps';
import { test } from '../support/journey';
import { button, field, heading, press, shows, storages } from '../support/steps';
import { centre, choice, closeSettings, entries, goTo, openSettings, toggle } from './steps';

test('a browser has six pages, what they change is stored, and each opening begins on the first', async ({
  newProfile,
  service,
}) => {
  const page = await start(await newProfile({ user: 'ann' }));
  await openSettings(page, 'Account and security');
  // Names and order are both compared, so a page added to the browser version has to be entered
  // here.
  expect(await entries(page).allTextContents()).toEqual([
    'General',
    'Account and security',
    'Notifications and sounds',
    'Voice input',
    'Suilan on other devices',
    'Help and about',
  ]);
  expect(await centre(page).getByRole('navigation').getByRole('heading').count()).toBe(2);
  await heading(page, 'Ann Lee').waitFor();

  await goTo(page, 'Notifications and sounds');
  await toggle(page, 'Show notifications').click();
  await choice(page, 'What to mute').selectOption('Pop-ups only');
  await goTo(page, 'General');
  await shows(page, 'Coming soon');
  await toggle(page, 'Send original videos').click();
  // Two of the keys end in the user's name, the one for videos does not. Other keys may be
  // present, as only these three are compared.
  expect((await storages(page)).local).toMatchObject({
    'NotificationIsClose.ann': '1',
    'zuno.quickMute.scope.ann': 'sound',
    'zuno.videoCompress.sendOriginalVideo.v1': '1',
  });

  // From here on the labels are Chinese, so each later step has to look for the Chinese name.
  await page.getByRole('radio', { name: '简体中文' }).click();
  await goTo(page, '帮助与关于');
  await expect.poll(() => bodiesSent(service, 'PUT', 'user/language')).toEqual([{ language: 'zh-CN' }]);
  // The link opens a new tab, and the wait for it must be set up before the click.
  const opened = page.context().waitForEvent('page');
  await page.getByRole('link', { name: '更新日志' }).click();
  await heading(await opened, 'Changelog').waitFor();
  await closeSettings(page);
  // The help page was the last one shown, yet the dialog must open on the first page again.
  await press(page, '设置');
  await heading(page, '通用').waitFor();
});

test('a download code that could not be loaded is drawn at the next try', async ({ newProfile, service }) => {
  // The failure strikes once, so “Retry” has to load the code. The picture's name is then the
  // address it stands for.
  await service.fault({ path: 'common/updater/android', status: 500, times: 1 });
  const page = await start(await newProfile({ user: 'ann' }));
  await openSettings(page, 'Suilan on other devices');
  const code = page.getByRole('figure', { name: 'Android QR code' });
  await code.getByText('Couldn’t load the download QR code.').waitFor();
  await press(page, 'Retry');
  await code.getByRole('img', { name: `${service.origin}/apps/android` }).waitFor();
});

test('voice input needs the terms and a stored consent, once', async ({ newProfile, service }) => {
  const page = await start(await newProfile({ user: 'ann', permissions: ['microphone'] }));
  const voice = toggle(page, 'Voice input');
  await service.fault({ path: 'voice/document', status: 500, times: 1 });
  await openSettings(page, 'Voice input');
  await shows(page, 'Allowed');
  await voice.click();
  await shows(page, 'Couldn’t load the service terms. Try again later.');
  // Without the terms on screen there is nothing to agree to, so the button stays disabled.
  expect(await button(page, 'Agree and turn on').isDisabled()).toBe(true);
  await press(page, 'Cancel');

  // The terms come as HTML with things that must not reach the page: a style that hides
  // everything, a fixed position, a click handler, an image, a form and a script link.
  await service.voice({
    document: `<style>*{display:none}</style><h2 style="position:fixed" onclick="x()">Terms</h2><img src="/x.png">
      <form><input></form><a href="/product-docs">Manual</a><a href="javascript:x()">Script</a>`,
  });
  // The consent fails to be stored once. The switch must then be off, as the page may not run
  // ahead of the service.
  await service.fault({ method: 'PUT', path: 'user/space/setting', status: 500, times: 1 });
  await voice.click();
  await press(page, 'Agree and turn on');
  await shows(page, 'Couldn’t save. Nothing was changed.');
  const terms = await heading(page, 'Terms').locator('..').innerHTML();
  // Blanks between tags are removed before comparing. The relative link becomes absolute and opens
  // in a new tab, while the script link keeps its text but loses its address.
  expect(terms.replace(/>\s+</g, '><')).toBe(
    `<h2>Terms</h2><a href="${service.origin}/product-docs" target="_blank" rel="noopener noreferrer">Manual</a><a>Script</a>`,
  );
  await press(page, 'Back to voice input');
  expect(await voice.isChecked()).toBe(false);

  await voice.click();
  await press(page, 'Agree and turn on');
  await button(page, 'Keyboard shortcuts').waitFor();
  // The last body is taken, since the failed attempt was a request of the same kind.
  expect((await bodiesSent(service, 'PUT', 'user/space/setting')).at(-1)).toEqual({
    voice_input_enabled: 1,
    voice_feedback_notice_acked: 1,
    voice_feedback_on: 0,
  });
  // Switched off and on again, voice input must come back without a second question about the
  // terms.
  await voice.click();
  await button(page, 'Keyboard shortcuts').waitFor({ state: 'detached' });
  await voice.click();
  await choice(page, 'Speaking mode').waitFor();

  await toggle(page, 'Local speech recognition').click();
  await field(page, 'Timeout (ms)').fill('soon');
  await field(page, 'Probe URL').fill('localhost');
  await press(page, 'Test connection');
  await shows(page, 'Couldn’t connect');
  await press(page, 'Save');
  expect([await field(page, 'Timeout (ms)').inputValue(), await field(page, 'Probe URL').inputValue()]).toEqual([
    '10000',
    'http://localhost:8787/',
  ]);
});
