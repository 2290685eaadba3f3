/*
 * Tests sending many photos at once from a browser page against a test service. Each generated
 * photo carries its own number in a byte behind the image data, and a second member downloads what
 * arrived and reads those numbers back, so count and order can be checked from the receiving side.
 * The first two journeys slow or refuse the uploads through faults set on the service. The last
 * one runs against its own service, which can be stopped and started again on the same data folder
 * and port.
 */
import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { actAs } from '@service/testing/sampleService';
import { startTestService } from '@service/testing/testService';
import { expect } from 'vitest';
import { dist } from '../../scripts/lib/build.js';
import { log, open, row, start } from '../chat/steps';
import { attach, PNG } from '../composer/steps';
import { test as journey } from '../support/journey';
import type { Service } from '../support/profile';

/**
 * Puts the index in the first byte behind the PNG data, followed by as many zero bytes as asked.
 * One byte holds the number, so counts up to 256 stay distinct.
 */
const photos = (count: number, padding = 0) =>
  Array.from({ length: count }, (_, index) => {
    const buffer = Buffer.concat([PNG.buffer, Buffer.from([index]), Buffer.alloc(padding)]);
    return { ...PNG, name: `${index}.png`, buffer };
  });

/** The numbers of the photos that the others find in the group, in their order. */
async function arrivals(service: Service): Promise<number[]> {
  const history = await (await actAs(service, 'bo')).history('launch', 2, { limit: 100 });
  // Payloads of another type map to an empty list, which flatMap drops.
  const addresses = history.flatMap(({ payload }) => (payload?.type === 2 ? String(payload.url) : []));
  // Promise.all keeps the order of the history, whichever download ends first.
  const files = await Promise.all(addresses.map(async (url) => Buffer.from(await (await fetch(url)).arrayBuffer())));
  // A download with nothing behind the PNG data counts as -1, so it cannot pass for photo 0.
  return files.map((bytes) => bytes[PNG.buffer.length] ?? -1);
}

journey(
  'another chat opens while two windows send more photos than the line can take',
  async ({ newProfile, service }) => {
    const first = await newProfile({ user: 'ann' });
    const second = await first.context().newPage();
    // Each upload hangs for a minute, so the fourteen photos of both windows are still under way
    // when the other chat is opened.
    await service.fault({ method: 'PUT', path: 'file/store', delayMs: 60_000 });
    for (const page of [first, second]) {
      await open(await start(page), 'Launch');
      await attach(page, ...photos(7));
      await page.keyboard.press('Enter');
      // Names count from zero, so 6.png is the last of the seven.
      await log(page).getByAltText('6.png').waitFor();
    }
    await open(second, 'Design');
  },
);

journey(
  'a photo that the service refuses stays at the end of its chat until it is sent',
  async ({ newProfile, service }) => {
    const page = await newProfile({ user: 'ann' });
    await open(await start(page), 'Launch');
    // Just one upload is refused, so five of the six photos arrive.
    await service.fault({ method: 'PUT', path: 'file/store', status: 403, times: 1 });
    await attach(page, ...photos(6));
    await page.keyboard.press('Enter');
    await expect.poll(() => arrivals(service)).toHaveLength(5);

    const retry = log(page).getByRole('article').last().getByRole('button', { name: 'Upload failed' });
    await retry.waitFor();
    await row(page, 'Launch').getByText('Not sent').waitFor();
    // Leaving and coming back shows that the failed photo outlives the chat's view. The locator
    // looks up its button anew at the click.
    await open(page, 'Design');
    await open(page, 'Launch');
    await retry.click();
    await expect.poll(() => arrivals(service)).toHaveLength(6);
    await row(page, 'Launch').getByText('Not sent').waitFor({ state: 'hidden' });
  },
);

const test = journey.extend<{ service: Service & { restart(): Promise<Service> } }>({
  // biome-ignore lint/correctness/noEmptyPattern: the runner reads a fixture's needs from this pattern
  service: async ({}, use) => {
    const dataFolder = await mkdtemp(join(tmpdir(), 'zuno-photos-'));
    const options = { pageFolder: join(dist, 'page'), dataFolder };
    let running = await startTestService(options);
    // The open page keeps talking to the same origin, so the restarted service has to take the
    // same port.
    const port = Number(new URL(running.origin).port);
    async function restart() {
      await running.close();
      running = await startTestService({ ...options, port });
      return running;
    }
    // The spread copies the service as it is now. After a restart a test must go on with the value
    // that restart returns, while the closing below follows the variable to the latest instance.
    await use({ ...running, restart });
    await running.close();
    await rm(dataFolder, { recursive: true });
  },
});

test('a batch of photos outlasts a lost line and a restart of the service, in its order', async ({
  newProfile,
  service,
}) => {
  const page = await newProfile({ user: 'ann' });
  await open(await start(page), 'Launch');
  const network = await page.context().newCDPSession(page);
  await network.send('Network.enable');
  // At 400,000 bytes a second the twenty photos of about 100 kB need some five seconds, which
  // leaves time to interrupt them midway.
  const set = (offline: boolean) =>
    network.send('Network.emulateNetworkConditions', {
      ...{ offline, latency: 20, downloadThroughput: -1, uploadThroughput: 400_000 },
    });
  await set(false);
  await attach(page, ...photos(20, 100_000));
  await page.keyboard.press('Enter');
  const arrived = async (count: number, from: Service) =>
    expect.poll(async () => (await arrivals(from)).length, { timeout: 30_000 }).toBeGreaterThanOrEqual(count);

  await arrived(2, service);
  // The listener is set before the line is cut, as a failure between the two steps would be
  // missed. Waiting for it proves that the cut hit a running upload.
  const isCut = page.waitForEvent('requestfailed', (request) => request.url().includes('/file/'));
  await set(true);
  await isCut;
  await set(false);
  await arrived(8, service);
  const restarted = await service.restart();
  await arrived(20, restarted);
  // Beyond the count this checks the order, 0 to 19, and that no photo came twice.
  expect(await arrivals(restarted)).toEqual(photos(20).map((_, index) => index));
});
