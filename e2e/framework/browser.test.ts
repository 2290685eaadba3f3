// The rules that only a real browser can confirm: its redirects, its notifications and its HTML parser.
import { expect } from 'vitest';
import { openExamples, stopClock, test } from './frameworkJourney';
import { startRelay } from './relay';

test.for(['its own', 'another'])(
  'with the service on %s origin, the token follows a redirect within the service and never to a foreign host',
  async (origin, { newProfile, service }) => {
    const [home, foreign] = [await startRelay(service.origin), await startRelay(service.origin)];
    home.redirects.set('/v1/moved', '/v1/user/current').set('/v1/away', `${foreign.origin}/v1/user/current`);
    const page = await newProfile({ baseURL: origin === 'its own' ? home.origin : service.origin });
    await openExamples(page, home.origin);

    const outcomes = await page.evaluate(
      async ({ token }) => {
        const { apiClient, loginInfo } = window.framework.ZERuv;
        loginInfo.token = token;
        const rename = (path: string) =>
          apiClient.put(path, { name: `Ann ${path}` }).then(
            () => 'done',
            (failure) => failure.code,
          );
        return [await rename('moved'), await rename('away')];
      },
      await service.signIn('ann'),
    );

    expect(outcomes).toEqual(['done', 'ERR_NETWORK']);
    expect(await service.call(await service.signIn('bo'), 'GET', 'users/ann')).toMatchObject({ name: 'Ann moved' });
    expect(foreign.seen.filter(({ headers }) => headers.token)).toEqual([]);
  },
);

test('a message has one notification, which opens its conversation or goes after five seconds', async ({
  newProfile,
  service,
}) => {
  await service.call(await service.signIn('ann'), 'PUT', 'groups/launch/setting', { mute: 1 });
  const page = await openExamples(await newProfile({ user: 'ann', permissions: ['notifications'] }));
  await stopClock(page);
  await page.getByRole('img', { name: 'Connected' }).first().waitFor();

  const onScreen = await page.evaluateHandle(async () => {
    const { Channel, currentImRuntime, fetchCurrentImChannelInfo, notificationUtil } = window.framework;
    const shown = new Set<Notification>();
    window.Notification = class extends Notification {
      constructor(title: string, options?: NotificationOptions) {
        super(title, options);
        shown.add(this);
      }
      override close() {
        super.close();
        shown.delete(this);
      }
    };
    await Promise.all(['design', 'launch'].map((groupNo) => fetchCurrentImChannelInfo(new Channel(groupNo, 2))));
    currentImRuntime().chatManager.addMessageListener(async (message) => {
      await notificationUtil.sendMessageNotification(message, 'first');
      await notificationUtil.sendMessageNotification(message, `again in ${message.channel.channelID}`);
    });
    return shown;
  });
  const bodies = () => onScreen.evaluate((shown) => [...shown].map(({ body }) => body));
  const write = (channel_id: string, channel_type: number) =>
    service.message({ from: 'bo', channel_id, channel_type, payload: { type: 1, content: 'Hello' } });

  await write('launch____press-kit', 5);
  await write('design', 2);
  await expect.poll(bodies).toEqual(['again in design']);
  await page.clock.runFor(4999);
  expect(await bodies()).toHaveLength(1);
  await page.clock.runFor(1);
  expect(await bodies()).toEqual([]);

  await write('design', 2);
  await expect.poll(bodies).toEqual(['again in design']);
  await onScreen.evaluate(([notification]) => notification?.dispatchEvent(new Event('click')));
  expect(await page.evaluate(() => window.framework.ZERuv.shared.openChannel?.channelID)).toBe('design');
  expect(await bodies()).toEqual([]);
});

test('the sanitiser removes whatever could run, and keeps an allow-list to its one call', async ({ newProfile }) => {
  const page = await openExamples(await newProfile());
  const hostile =
    '<div class="a" data-x="1" onclick="run()"><code>x</code><script>run()</script><img src="/a.png" onerror="run()">' +
    '<a href="javascript:run()">link</a><iframe src="/"></iframe><svg onload="run()"></svg></div>';

  const results = await page.evaluate((html) => {
    const { htmlSanitizer } = window.framework;
    const strict = { ALLOWED_TAGS: ['div', 'code'], ALLOWED_ATTR: ['class'], ALLOW_DATA_ATTR: false };
    return [htmlSanitizer.sanitize(html, strict), htmlSanitizer.sanitize(html)];
  }, hostile);

  expect(results).toEqual([
    '<div class="a"><code>x</code>link</div>',
    '<div class="a" data-x="1"><code>x</code><img src="/a.png"><a>link</a><svg></svg></div>',
  ]);
});
