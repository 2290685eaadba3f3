import { Zoz } from '@/framework/analytics/zoz';
import { debounce } from '@/framework/timing/debounce';

const TYPING_PAUSE_MS = 600;

/** Reports once the user pauses how long the typed topic is, but not what it says. */
export const createTopicTracker = () =>
  debounce((topic: string) => {
    const { length } = topic.trim();
    if (length > 0) Zoz.shared.track('smart_summary_theme_input', { theme_len_bucket: lengthBucket(length) });
  }, TYPING_PAUSE_MS);

function lengthBucket(length: number): string {
  if (length <= 10) return '1-10';
  if (length <= 30) return '11-30';
  return length <= 100 ? '31-100' : '100+';
}
