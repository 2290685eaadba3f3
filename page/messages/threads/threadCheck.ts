import { ZERuv } from '@/framework/app/ZERuv';
import { ApiFailure } from '@/framework/rest/normalizeApiError';
import { t } from '@/framework/text/i18n';
import { ThreadStatus } from '@/im/model/threads';
import { parseThreadChannelId } from '@/imClient/channelIds';

/** A notice outlives its thread. Answers what to tell the user instead of opening it, if anything. */
export async function whyThreadIsShut(channelId: string): Promise<string | undefined> {
  const missing = t('base.threadCreated.deletedOrMissing');
  const ids = parseThreadChannelId(channelId);
  if (!ids) return channelId ? undefined : missing;
  try {
    const { status } = await ZERuv.dataSource.channelDataSource.threadGet(ids.groupNo, ids.shortId);
    return status === ThreadStatus.Deleted ? t('base.threadCreated.deleted') : undefined;
  } catch (failure) {
    // Any other failure is one of ids that can name no thread.
    return failure instanceof ApiFailure && failure.status !== 404 && failure.status !== 410 ? failure.msg : missing;
  }
}
