/*
 * Shows the dialog that names a new thread and keeps it open until the thread exists. The text
 * comes from a kept-text hook that starts with the proposal. The OK button and the Enter key both
 * run the same function, which trims and checks the name and then hands it to the caller's
 * onCreate. When that promise fulfils the dialog closes; when it rejects, the reason is told and
 * the input gets the focus back.
 */
import { useEffect, useRef, useState } from 'react';
import { sendCreation } from '@/contacts/operations/creation';
import { beginDeed, type Complain } from '@/framework/controls/deed';
import { Field } from '@/framework/controls/Field';
import { VZInput } from '@/framework/controls/VZInput';
import { VZModal } from '@/framework/controls/VZModal';
import { useKeptText } from '@/framework/leaving/kept/useKeptText';
import { useI18n } from '@/framework/text/I18nProvider';
import { THREAD_NAME_MAX_LENGTH } from '@/im/model/threads';

interface TopicDialogProps {
  messageId: string;
  proposal: string;
  /**
   * The dialog relies on this promise: an implementation that swallows its own error would close
   * the dialog as if the thread existed.
   */
  onCreate(name: string): Promise<void>;
  onClose(): void;
}

/** Asks for the name of a new thread. It stays, with what was typed, until the thread exists or the user gives up. */
export function TopicDialog({ messageId, proposal, onCreate, onClose }: TopicDialogProps) {
  const { t } = useI18n();
  // The key holds the message's id, so text begun for one message doesn't turn up under another.
  const [text, setText, leave, untilSaved] = useKeptText(`thread-from:${messageId}`, proposal);
  const [busy, setBusy] = useState(false);
  const input = useRef<HTMLInputElement>(null);
  // The next letter replaces what is selected: the proposal, but nothing that was typed, and only when it opens.
  useEffect(() => {
    if (input.current?.value === proposal) input.current.select();
  }, [proposal]);

  function create() {
    // Enter in the input still calls this while the button is loading, and a second run would
    // create a second thread.
    if (busy) return;
    const tell = beginDeed('base.module.createThread.failed');
    const complain: Complain = (...reason) => {
      tell(...reason);
      input.current?.focus();
    };
    const name = text.trim();
    if (!name) return complain(t('base.module.createThread.nameRequired'));
    if (name.length > THREAD_NAME_MAX_LENGTH)
      return complain(t('base.threadCreate.nameMaxLength'), { tone: 'warning' });
    setBusy(true);
    // As onClose is the first argument of then and not a step before a catch, an error thrown by
    // it isn't told as a failed creation.
    untilSaved(() => sendCreation(() => onCreate(name))).then(onClose, (error) => {
      setBusy(false);
      complain(error);
    });
  }

  return (
    <VZModal
      visible
      title={t('base.module.createThread.title')}
      options={{ closable: false, maskClosable: false }}
      onCancel={busy ? undefined : () => leave(onClose)}
      footerConfig={{
        onOk: create,
        onCancel: onClose,
        okText: t('base.module.createThread.ok'),
        isOkLoading: busy,
        isCancelDisabled: busy,
      }}
    >
      <Field label={t('base.module.createThread.nameLabel')}>
        <VZInput
          ref={input}
          autoFocus
          maxLength={THREAD_NAME_MAX_LENGTH}
          placeholder={t('base.module.createThread.namePlaceholder')}
          value={text}
          onChange={setText}
          onEnterPress={create}
        />
      </Field>
    </VZModal>
  );
}
