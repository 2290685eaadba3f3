/*
 * Asks before a mail is deleted or taken out of junk. On OK the dialog runs the deed on the view
 * model, and Question listens to that same model, so a failure appears under the text while the
 * dialog is open.
 */
import { useState } from 'react';
import { Notice } from '@/framework/controls/Notice';
import { vzConfirm } from '@/framework/controls/vzConfirm';
import { t } from '@/framework/text/i18n';
import { useListener } from '@/framework/viewModel/useViewModel';
import { getErrorMessage } from '../gateway/failures';
import type { MessageVM } from './MessageVM';

export function confirmDeletion(vm: MessageVM, onDeleted: () => void): void {
  vzConfirm({
    title: t('mail.confirm.deleteTitle'),
    content: <Question vm={vm} text={t('mail.confirm.deleteContent')} />,
    okText: t('mail.actions.delete'),
    okType: 'danger',
    // The promise has to be returned, as its rejection is what keeps the dialog open.
    onOk: () => vm.deleteMessage(onDeleted),
  });
}

export function confirmNotJunk(vm: MessageVM, sender: string, onRestored: () => void): void {
  vzConfirm({
    title: t('mail.confirm.notJunkTitle'),
    content: <Question vm={vm} text={t('mail.confirm.notJunkContent', { values: { sender } })} />,
    okText: t('mail.actions.notJunk'),
    onOk: () => vm.restoreNotJunk(onRestored),
  });
}

/** The question stays open after a failure, and covers the page that reports it. */
function Question({ vm, text }: { vm: MessageVM; text: string }) {
  useListener(vm);
  const { failure } = vm;
  // Keeps the failure of the first render, so that one left by an earlier deed isn't shown here.
  // Each failed try makes a new object and does show.
  const [earlierFailure] = useState(failure);
  return (
    <>
      <p className="vz-modal-confirm__text">{text}</p>
      {failure && failure !== earlierFailure && (
        <Notice tone="error" className="vz-mail-question__failure">
          {getErrorMessage(failure.error, t(failure.fallback))}
        </Notice>
      )}
    </>
  );
}
