/*
 * Turns the question asked before the composer closes into the options of a confirm dialog.
 * `wordsOf` picks texts and handlers by the kind of question: the two that give the mail up share
 * their buttons, while the one about saving runs `save`, `drop` and `leave` in that order. Its
 * content is `SaveQuestion`, which listens to the composer and so can show a failed saving inside
 * the dialog.
 */
import { useState } from 'react';
import type { ConfirmOptions } from '@/framework/controls/ConfirmDialog';
import { Notice } from '@/framework/controls/Notice';
import { t } from '@/framework/text/i18n';
import type { ProviderListener } from '@/framework/viewModel/providerListener';
import { useListener } from '@/framework/viewModel/useViewModel';
import { getErrorMessage } from '../gateway/failures';
import type { AttachmentObstacle, ComposerFailure, LeavingQuestion } from './composerRules';

interface Composer extends ProviderListener {
  obstacle?: AttachmentObstacle;
  failure?: ComposerFailure;
  save(): Promise<void>;
  drop(): void;
}

const OBSTACLE_TEXTS = {
  incomplete: 'mail.attachment.incompleteDraft',
  loading: 'mail.confirm.attachmentLoadingContent',
  failed: 'mail.confirm.attachmentFailedContent',
  lost: 'mail.attachment.lost',
} as const;

/** A press beside the question must neither discard the mail nor answer for the user. */
const ONLY_BY_BUTTON = { maskClosable: false, closeOnEsc: false };

/** `leave` runs when the user gives the mail up, or once it is saved. */
export function wordsOf(question: LeavingQuestion, composer: Composer, leave: () => void): ConfirmOptions {
  const discarding = {
    okText: t('mail.actions.discard'),
    okType: 'danger',
    cancelText: t('mail.actions.continueEditing'),
    onOk: leave,
  } as const;
  switch (question) {
    case 'attachments':
      return {
        title: t('mail.confirm.attachmentUnavailableTitle'),
        content: t(OBSTACLE_TEXTS[composer.obstacle ?? 'loading']),
        ...discarding,
        ...ONLY_BY_BUTTON,
      };
    case 'discard':
      return {
        title: t('mail.confirm.discardChangesTitle'),
        content: t('mail.confirm.discardChangesContent'),
        ...discarding,
      };
    case 'save':
      return {
        title: t('mail.confirm.saveDraftTitle'),
        content: <SaveQuestion composer={composer} />,
        okText: t('mail.actions.saveDraft'),
        cancelText: t('mail.actions.continueEditing'),
        otherText: t('mail.actions.discard'),
        onOk: async () => {
          // When `save` rejects, neither `drop` nor `leave` runs, so the composer isn't left with
          // the mail unsaved.
          await composer.save();
          composer.drop();
          leave();
        },
        onOther: leave,
        ...ONLY_BY_BUTTON,
      };
  }
}

/** It stays open after a failure, and covers the place where the composer reports it. */
function SaveQuestion({ composer }: { composer: Composer }) {
  useListener(composer);
  const { failure } = composer;
  // State holds on to the failure of the first render. One that was there before the question says
  // nothing about this saving, so only a different failure object is shown below.
  const [earlierFailure] = useState(failure);
  return (
    <>
      <p className="vz-modal-confirm__text">{t('mail.confirm.saveDraftContent')}</p>
      {failure && failure !== earlierFailure && (
        <Notice tone="error" className="vz-mail-question__failure">
          {getErrorMessage(failure.error, t(failure.fallback))}
        </Notice>
      )}
    </>
  );
}
