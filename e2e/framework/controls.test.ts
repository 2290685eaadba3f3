import { expect } from 'vitest';
import { openExamples, test } from './frameworkJourney';

const WORDS = {
  en: {
    language: 'English',
    themes: ['Light', 'Dark'],
    modal: 'Modal',
    menu: 'Menu',
    error: 'Error',
    cancel: 'Cancel',
  },
  zh: { language: '中文', themes: ['浅色', '深色'], modal: '对话框', menu: '菜单', error: '失败', cancel: '取消' },
};

test('the examples show in both themes and languages, without a complaint on the console', async ({ newProfile }) => {
  const page = await newProfile({ viewport: { width: 960, height: 600 } });
  const complaints: string[] = [];
  page.on('console', (message) => ['error', 'warning'].includes(message.type()) && complaints.push(message.text()));
  await openExamples(page);
  const grounds = new Set<string>();

  for (const words of Object.values(WORDS)) {
    await page.getByRole('radio', { name: words.language }).click();
    for (const theme of words.themes) {
      await page.getByRole('radio', { name: theme }).check();
      await page.getByRole('button', { name: words.modal }).click();
      const dialog = page.getByRole('dialog');
      await dialog.getByRole('button', { name: words.error }).click();
      await dialog.getByRole('button', { name: words.menu }).click();
      await dialog.getByRole('menuitem').first().click();
      await dialog.getByRole('alert').getByRole('button').click();
      await dialog.getByRole('button', { name: words.cancel }).click();

      grounds.add(await page.evaluate(() => getComputedStyle(document.body).backgroundColor));
      expect(await page.getByRole('main').evaluate((main) => main.scrollWidth - main.clientWidth)).toBe(0);
    }
  }
  expect(grounds.size).toBe(2);
  expect(complaints).toEqual([]);
});

test.for([
  ['Modal', 'dialog', 'Rename group'],
  ['Menu', 'menu', 'Reply'],
] as const)('a closed %s fades out, and the page is usable meanwhile', async ([name, role, words], { newProfile }) => {
  const page = await openExamples(await newProfile());
  await page.addStyleTag({ content: ':root, body { --vz-duration-fast: 1000s }' });
  const opener = page.getByRole('button', { name });
  await opener.click();
  await page.getByRole(role).waitFor();
  await page.keyboard.press('Escape');

  await page.getByRole(role).waitFor({ state: 'detached' });
  expect(await page.getByText(words).isVisible()).toBe(true);
  expect(await opener.evaluate((button) => button === document.activeElement)).toBe(true);
  await page.getByRole('switch', { name: 'Open at startup' }).uncheck();

  await page.locator('.vz-afterimage').evaluate((fading) => fading.getAnimations()[0]?.finish());
  await page.getByText(words).waitFor({ state: 'detached' });
});

test('a renewed avatar loads again wherever it shows, and a broken one is grey', async ({ newProfile }) => {
  const page = await openExamples(await newProfile());
  await page.route('**/users/chen/avatar*', (route) => route.abort());
  await page.evaluate(() => window.framework.showAvatars(['ann', 'bo', 'ann', 'chen']));
  const loaded = () =>
    page
      .getByRole('dialog')
      .getByRole('presentation')
      .evaluateAll((images: HTMLImageElement[]) => images.map((image) => image.naturalWidth > 0 && image.currentSrc));
  const picture = (uid: string) => expect.stringMatching(`/users/${uid}/avatar\\?v=\\d+$`);
  const grey = expect.stringMatching(/^data:image\/svg/);
  await expect.poll(loaded).toEqual([picture('ann'), picture('bo'), picture('ann'), grey]);
  const [before, untouched] = await loaded();

  const reloaded = page.waitForRequest('**/users/*/avatar*');
  await page.evaluate(() => window.framework.ZERuv.shared.changeChannelAvatarTag({ channelID: 'ann', channelType: 1 }));
  const after = (await reloaded).url();
  expect(after).not.toBe(before);
  await expect.poll(loaded).toEqual([after, untouched, after, grey]);
});

test.for([
  ['as it slides', ''],
  ['with animations switched off', '.vz-viewqueue-view { animation: none !important }'],
  ['while the panel is hidden', '.vz-route:has(.vz-viewqueue-view-out) { display: none }'],
] as const)('a page of a settings panel comes and goes %s', async ([, style], { newProfile }) => {
  const page = await openExamples(await newProfile());
  if (style) await page.addStyleTag({ content: style });
  const panel = page.locator('.vz-route');
  const header = () => panel.locator('.vz-route-header').ariaSnapshot();

  await panel.getByRole('button', { name: 'QR code' }).click();
  await panel.getByText('A pushed page').waitFor();
  expect(await header()).toMatch(/button "Back".*QR code.*button "Done"/s);

  await panel.getByRole('button', { name: 'Back' }).click();
  await panel.getByText('A pushed page').waitFor({ state: 'detached' });
  expect(await header()).toMatch(/button "Close".*Group settings$/s);
});

test('a question whose request fails stays, and Enter tries again', async ({ newProfile, service }) => {
  const page = await openExamples(await newProfile({ user: 'ann' }));
  const held = new Promise<{ abort(): Promise<void> }>((resolve) => {
    void page.route('**/user/current', resolve, { times: 1 });
  });
  await page.evaluate(() => {
    const { vzConfirm, ZERuv } = window.framework;
    vzConfirm({ title: 'Change the name?', onOk: () => ZERuv.apiClient.put('user/current', { name: 'Anna' }) });
  });
  const dialog = page.getByRole('dialog', { name: 'Change the name?' });
  const enabled = () => dialog.getByRole('button', { disabled: false }).allTextContents();

  await dialog.getByRole('button', { name: 'OK' }).click();
  await dialog.getByRole('button', { name: 'OK' }).locator('.vz-spinner').waitFor();
  await page.keyboard.press('Escape');
  expect(await enabled()).toEqual([]);

  await (await held).abort();
  await expect.poll(enabled).toEqual(['Cancel', 'OK']);
  await page.keyboard.press('Enter');
  await dialog.waitFor({ state: 'detached' });
  expect(await service.requests('user/current')).toMatchObject([{ body: { name: 'Anna' } }]);
});
