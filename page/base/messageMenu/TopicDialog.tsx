import { useRef, useState } from 'react';
import { Field } from '@/framework/controls/Field';
import { type ToastHandle, toast } from '@/framework/controls/toast';
import { VZInput } from '@/framework/controls/VZInput';
import { VZModal } from '@/framework/controls/VZModal';
import { extractErrorMsg } from '@/framework/rest/normalizeApiError';
import { useI18n } from '@/framework/text/I18nProvider';

const MAX_NAME_LENGTH = 100;

interface TopicDialogProps {
  proposal: string;
  onCreate(name: string): Promise<void>;
  onClose(): void;
}

/** Asks for the name of a new thread. It stays, with what was typed, until the thread exists or the user gives up. */
export function TopicDialog({ proposal, onCreate, onClose }: TopicDialogProps) {
  const { t } = useI18n();
  const [text, setText] = useState(proposal);
  const [busy, setBusy] = useState(false);
  const input = useRef<HTMLInputElement>(null);
  const complaint = useRef<ToastHandle>(null);

  function complain(shown: ToastHandle) {
    complaint.current = shown;
    input.current?.focus();
  }

  function close() {
    complaint.current?.close();
    onClose();
  }

  function create() {
    if (busy) return;
    complaint.current?.close();
    const name = text.trim();
    if (!name) return complain(toast.error(t('base.module.createThread.nameRequired')));
    if (name.length > MAX_NAME_LENGTH) return complain(toast.warning(t('base.threadCreate.nameMaxLength')));
    setBusy(true);
    onCreate(name).then(close, (error) => {
      setBusy(false);
      complain(toast.error(extractErrorMsg(error) || t('base.module.createThread.failed')));
    });
  }

  return (
    <VZModal
      visible
      title={t('base.module.createThread.title')}
      options={{ closable: false, maskClosable: false }}
      onCancel={busy ? undefined : close}
      footerConfig={{
        onOk: create,
        okText: t('base.module.createThread.ok'),
        isOkLoading: busy,
        isCancelDisabled: busy,
      }}
    >
      <Field label={t('base.module.createThread.nameLabel')}>
        <VZInput
          ref={input}
          autoFocus
          maxLength={MAX_NAME_LENGTH}
          placeholder={t('base.module.createThread.namePlaceholder')}
          value={text}
          onChange={setText}
          onEnterPress={create}
        />
      </Field>
    </VZModal>
  );
}
