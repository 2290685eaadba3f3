/*
 * Sends video files through a small page built for these tests and checks that a second member
 * downloads the same bytes. The page and the service are set up once for the whole file, and the
 * service is reset before each test. A test writes a random file, sends it through the page's file
 * field, reads the progress lines that the page logs, and compares SHA-256 digests. Network limits
 * and intercepted requests bring about slow, failed and resumed uploads.
 */
import { createHash, randomBytes } from 'node:crypto';
import { mkdtemp, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { actAs } from '@service/testing/sampleService';
import { startTestService } from '@service/testing/testService';
import type { Page } from 'playwright-core';
import { build } from 'vite';
import { expect } from 'vitest';
import { test as journey } from '../support/journey';
import type { Service } from '../support/profile';

const MIB = 1024 * 1024;
const sha256 = (bytes: Uint8Array) => createHash('sha256').update(bytes).digest('hex');
let folder: string;
let uploadService: Service;

// Builds the page from this folder into a temporary one and serves it from there. The function it
// returns runs after the last test, and closes the service before it removes the files.
journey.beforeAll(async () => {
  folder = await mkdtemp(join(tmpdir(), 'zuno-upload-'));
  const pageFolder = join(folder, 'page');
  await build({
    configFile: 'vite.config.ts',
    root: import.meta.dirname,
    logLevel: 'warn',
    build: { outDir: pageFolder },
  });
  uploadService = await startTestService({ pageFolder });
  return async () => {
    await uploadService.close();
    await rm(folder, { recursive: true });
  };
});

const test = journey.extend<{ service: Service }>({
  // biome-ignore lint/correctness/noEmptyPattern: the runner reads a fixture's needs from this pattern
  service: async ({}, use) => {
    // The tests share one service, yet each expects its first message to be stored as 131, which
    // holds only if the earlier messages are gone.
    await uploadService.reset();
    await use(uploadService);
  },
});

/**
 * Random bytes give each call a new digest, so a file left from another test cannot pass for this
 * one. The path is the same each time, so a later call overwrites the earlier video.
 */
async function makeVideo(size: number) {
  const bytes = randomBytes(size);
  const path = join(folder, 'video.mp4');
  await writeFile(path, bytes);
  return { path, hash: sha256(bytes) };
}

/** Sends the file from a freshly loaded page, and answers what the page logged up to the expected end. */
async function send(page: Page, path: string, end: RegExp): Promise<string[]> {
  // Loading the page anew also clears its paragraphs, so the answer holds the lines of this
  // sending alone.
  await page.goto('/');
  await page.getByLabel('File').setInputFiles(path);
  await page.getByText(end).waitFor({ timeout: 40_000 });
  return page.getByRole('paragraph').allTextContents();
}

/** The digest of the file that another member finds behind the group's newest message. */
async function receivedHash(service: Service): Promise<string> {
  // Without any message the address becomes the text "undefined", and fetch throws instead of
  // giving a digest.
  const newest = (await (await actAs(service, 'bo')).history('design', 2)).at(-1);
  return sha256(new Uint8Array(await (await fetch(String(newest?.payload?.url))).arrayBuffer()));
}

test('a small file shows its progress and arrives whole', async ({ newProfile, service }) => {
  const page = await newProfile({ user: 'ann' });
  const video = await makeVideo(2 * MIB);
  const network = await page.context().newCDPSession(page);
  await network.send('Network.enable');
  // 2 MiB at 2 MiB a second take about a second, long enough for progress between start and end to
  // show.
  const slowUplink = { offline: false, latency: 0, downloadThroughput: -1, uploadThroughput: 2 * MIB };
  await network.send('Network.emulateNetworkConditions', slowUplink);

  const log = await send(page, video.path, /stored as 131/);
  // Matches 1 to 99, so neither the start at 0 nor the end at 100 is enough.
  expect(log).toContainEqual(expect.stringMatching(/^processing [1-9]\d?$/));
  expect(await receivedHash(service)).toBe(video.hash);
});

test('a large file resumes after a failure and a reload, and is never sent twice', async ({ newProfile, service }) => {
  const page = await newProfile({ user: 'ann' });
  const video = await makeVideo(20 * MIB);
  const workers: string[] = [];
  page.on('worker', (worker) => workers.push(worker.url()));
  const warnings: string[] = [];
  page.on('console', (message) => warnings.push(message.text()));
  // Takes the last character of each path as the part number, which works for parts 1 to 9.
  // Sorting makes the order of arrival irrelevant.
  const puts = async () => (await service.requests('file/store/part')).map(({ path }) => path.at(-1)).sort();

  // The browser side answers for part 2, so this part never reaches the service and the progress
  // stops at 82.
  await page.route('**/file/store/part/2?*', (route) => route.fulfill({ status: 500 }));
  expect(await send(page, video.path, /failed/)).toEqual([
    'processing 0',
    'processing 10',
    'processing 82',
    'failed 82',
  ]);
  expect(await service.requests('file/upload/multipart/sign-parts')).toHaveLength(4);
  expect(workers).toEqual([expect.stringContaining('sha256Worker')]);
  expect(warnings.join()).not.toContain('hashing on the page');
  // The worker's end takes a moment to show, hence the poll.
  await expect.poll(() => page.workers()).toEqual([]);

  await page.unrouteAll();
  await send(page, video.path, /stored as 131/);
  // If the resumed upload had sent part 1 again, the list would be 1, 1, 2.
  expect(await puts()).toEqual(['1', '2']);
  expect((await service.requests('file/upload/multipart/init'))[1]?.body).toHaveProperty('uploadId');
  expect(await receivedHash(service)).toBe(video.hash);

  // Sending the same file a third time makes a new message, but the list of parts stays as it was:
  // no bytes travel again.
  expect(await send(page, video.path, /stored as 132/)).toContain('success 100');
  expect(await puts()).toEqual(['1', '2']);
  expect(await receivedHash(service)).toBe(video.hash);
});

test('a large file arrives though its code fails to load at first, and without the worker', async ({
  newProfile,
  service,
}) => {
  const page = await newProfile({ user: 'ann' });
  const video = await makeVideo(17 * MIB);
  await page.route('**/assets/sha256Worker*', (route) => route.abort());
  // Only the first request for this code fails, whereas the worker above stays blocked throughout.
  // The upload has to get past both without logging a failure.
  await page.route('**/assets/multipartUpload*', (route) => route.abort(), { times: 1 });

  expect(await send(page, video.path, /stored as 131/)).not.toContainEqual(expect.stringContaining('failed'));
  expect(await receivedHash(service)).toBe(video.hash);
});
