import { currentImRuntime } from '@/framework/im/currentImRuntime';
import { textOf } from '@/imClient/contents';
import type { Unsubscribe } from '@/imClient/listeners';

/** Tells of every message that is recalled, in whichever conversation. */
export function onRecall(listener: (messageId: string) => void): Unsubscribe {
  return currentImRuntime().chatManager.addCommandListener(({ content: { cmd, param } }) => {
    if (cmd === 'messageRevoke') listener(textOf(param.message_id));
  });
}
