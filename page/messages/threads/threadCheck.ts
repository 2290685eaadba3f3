import { ZERuv } from '@/framework/app/ZERuv';
import { getCurrentImChannelInfo } from '@/framework/im/currentImChannels';
import { ApiFailure } from '@/framework/rest/normalizeApiError';
import { t } from '@/framework/text/i18n';
import { threadStatusOf } from '@/im/model/quietChannels';
import { ThreadStatus } from '@/im/model/threads';
import { threadChannel } from '@/im/threads/archiveState';
import { parseThreadChannelId } from '@/imClient/channelIds';

/** A notice outlives its thread. Answers what to tell the user instead of opening it, if anything. */
export async function whyThreadIsShut(channelId: string): Promise<string | undefined> {
  const missing = t('base.threadCreated.deletedOrMissing');
  const ids = parseThreadChannelId(channelId);
  if (!ids) return channelId ? undefined : missing;
  // What is typed right after the click needs its field. Should the thread be gone since, its panel says so.
  const known = threadStatusOf(getCurrentImChannelInfo(threadChannel(channelId)));
  if (known !== undefined && known !== ThreadStatus.Deleted) return undefined;
  try {
    const { status } = await ZERuv.dataSource.channelDataSource.threadGet(ids.groupNo, ids.shortId);
    return status === ThreadStatus.Deleted ? t('base.threadCreated.deleted') : undefined;
  } catch (failure) {
    // Any other failure is one of ids that can name no thread.
    return failure instanceof ApiFailure && failure.status !== 404 && failure.status !== 410 ? failure.msg : missing;
  }
}
