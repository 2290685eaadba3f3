/*
 * Sets how a compose is shown while it is being sent. A renderer says by `canRender` whether it
 * takes an attempt, and the default one draws a spinner, the text and the files.
 */
import type { ReactNode } from 'react';
import { CutText } from '@/framework/controls/CutText';
import { Spinner } from '@/framework/controls/Spinner';
import { useI18n } from '@/framework/text/I18nProvider';
import type { ComposeAttempt } from '../attempts/attemptLedger';
import { AttachmentFace } from './AttachmentFace';

export interface PendingComposeRenderer {
  id: string;
  priority?: number;
  canRender(attempt: ComposeAttempt): boolean;
  render(attempt: ComposeAttempt): ReactNode;
}

/**
 * This one accepts any attempt, so it must be asked last. The registry sorts by falling priority
 * and counts a missing one as 0, which puts a renderer without a priority ahead of it.
 */
export const defaultPendingRenderer: PendingComposeRenderer = {
  id: 'default',
  priority: Number.MIN_SAFE_INTEGER,
  canRender: () => true,
  render: (attempt) => <PendingCompose attempt={attempt} />,
};

/** What has left the editor and is not in the list of messages yet. */
function PendingCompose({ attempt: { previewText, attachments } }: { attempt: ComposeAttempt }) {
  const { t } = useI18n();
  return (
    <div className="vz-pending-compose">
      <Spinner size="sm" label={t('base.message.sending')} />
      {previewText && <CutText className="vz-pending-compose__text">{previewText}</CutText>}
      {attachments.map(({ id, file, previewUrl }) => (
        <span key={id} className="vz-pending-compose__file">
          <AttachmentFace file={file} previewUrl={previewUrl} />
        </span>
      ))}
    </div>
  );
}
