import { t } from '@/framework/text/i18n';
import { isUnanswered } from '@/im/upload/untilAnswered';
import { isOffline } from '@/imClient/link';

/**
 * For a request that makes another group or thread each time it is sent. When its answer is lost, the failure says that
 * it may have been carried out, or the user would send it again.
 */
export async function sendCreation<Answer>(send: () => Promise<Answer>): Promise<Answer> {
  const canArrive = !isOffline();
  try {
    return await send();
  } catch (failure) {
    throw canArrive && isUnanswered(failure) ? { msg: t('base.common.mayBeCreated') } : failure;
  }
}
