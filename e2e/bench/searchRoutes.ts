/*
 * Finds the slowest of the service's search routes, without a browser. It fills one space with 200
 * conversations of 500 messages, then calls eight routes with two keywords, five times each and
 * one call after another. The median of the five keeps a single slow call from deciding, and of
 * the 16 medians the highest becomes the one row.
 */
import { SAMPLE_SPACES } from '@service/sample/sampleIds';
import { startTestService } from '@service/testing/testService';
import { type BenchRow, median } from './table';

const CONVERSATIONS = 200;
const MESSAGES_EACH = 500;
const RUNS = 5;
const TEXT = 'needle {n}, in a sentence that is about as long as those which people write to each other';

/** A word in every message is the most to order, and one in none the most to read. */
const KEYWORDS = ['needle', 'nowhere'];
const ROUTES = [
  ...['_search', '_search_all', '_search_media', '_search_files'].map((name) => `messages/${name}`),
  ...['messages', 'files', 'groups'].map((name) => `messages/_search_global_${name}`),
  'search/global',
];

/** The local service's searches over 100,000 messages, from the request to the parsed answer. */
export async function measure(): Promise<BenchRow[]> {
  const service = await startTestService();
  try {
    const { uids } = await service.populate({ space_id: SAMPLE_SPACES.acme, people: CONVERSATIONS });
    for (const from of uids)
      await service.messages({ from, channel_id: 'ann', channel_type: 1, count: MESSAGES_EACH, text: TEXT });
    const ann = { ...(await service.signIn('ann')), spaceId: SAMPLE_SPACES.acme };

    const medians: number[] = [];
    for (const route of ROUTES) {
      // `_search_all` is asked about the chat with the first person, while a route with `global`
      // in its path, such as `search/global`, gets no channel at all.
      const channel = route.includes('global') ? {} : { channel_id: uids[0], channel_type: 1 };
      for (const keyword of KEYWORDS) {
        const times: number[] = [];
        // Each call is awaited before the next begins, so calls don't compete and slow each other
        // down.
        while (times.length < RUNS) {
          const began = performance.now();
          await service.call(ann, 'POST', route, { ...channel, keyword });
          times.push(performance.now() - began);
        }
        medians.push(median(times));
      }
    }
    return [
      { what: '100,000 messages: the slowest search route', unit: 'ms', value: Math.max(...medians), budget: 150 },
    ];
  } finally {
    await service.close();
  }
}
