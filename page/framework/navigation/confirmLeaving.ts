import type { ConfirmHandle } from '../controls/vzConfirm';
import { lateCode } from '../late/lateCode';
import { t } from '../text/i18n';

const confirmDialog = lateCode(() => import('../controls/vzConfirm'));
let question: ConfirmHandle | undefined;

/**
 * Does what would cost a composer its unsent attachments: at once when `canLeave` says that there are none, else only
 * after the user has agreed. A newer wish takes the place of one that is still unanswered.
 */
export function confirmLeaving(canLeave: (() => boolean) | undefined, proceed: () => void): void {
  if (canLeave?.() ?? true) {
    proceed();
    return;
  }
  void confirmDialog.whenLoaded().then(({ vzConfirm }) => {
    question?.destroy();
    question = vzConfirm({
      title: t('base.chatPage.unsentAttachmentTitle'),
      content: t('base.chatPage.unsentAttachmentContent'),
      okText: t('base.chatPage.continueSwitch'),
      onOk: () => void proceed(),
    });
  });
}
