/*
 * Reads the seeded showroom through a served copy of the sample data, as sam would, and checks
 * which message types are there, their order and the unread count. A second test fetches sample
 * files and looks for their format marks.
 */
import { expect, it } from 'vitest';
import { serveSampleData } from '../../testing/sampleService';
import { SAMPLE_SPACES } from '../sampleIds';

const { service, as } = serveSampleData();

it('holds every kind of message, in the order of time and all read', async () => {
  const sam = await as('sam', SAMPLE_SPACES.showroom);
  const messages = await sam.history('showcase', 2, { limit: 1000 });
  const types = new Set(messages.map(({ payload }) => payload?.type));
  expect(types).toEqual(
    new Set([1, 2, 3, 4, 5, 6, 7, 8, 11, 12, 13, 14, 15, 16, 17, 18, 20, 21, 98, 777, 1009, 1100, 2000]),
  );
  expect(messages.find(({ payload }) => payload?.type === 1100)?.payload).toMatchObject({ message_count: 3 });
  const times = messages.map(({ timestamp }) => timestamp);
  expect(times).toEqual(times.toSorted((a, b) => a - b));
  expect((await sam.sync()).space_unreads).toEqual({ [SAMPLE_SPACES.showroom]: 0 });
});

it.each([
  ['voice-1.amr', '#!AMR'],
  ['route.gif', 'GIF89a'],
  ['sunrise.webm', 'webm'],
])('serves the kept file %s', async (name, mark) => {
  const response = await fetch(`${service().origin}/file/chat/sample/${name}`);
  // WebM names itself a few bytes into its header, so the mark may stand anywhere in the first 40
  // characters.
  expect((await response.text()).slice(0, 40)).toContain(mark);
});
