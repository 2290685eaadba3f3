import { useRef, useState } from 'react';
import { sendCreation } from '@/contacts/operations/creation';
import { beginDeed } from '@/framework/controls/deed';
import { Field } from '@/framework/controls/Field';
import { VZButton } from '@/framework/controls/VZButton';
import { VZInput } from '@/framework/controls/VZInput';
import { VZModal } from '@/framework/controls/VZModal';
import { withTranscription } from '@/framework/format/dictatedText';
import { useKeptText } from '@/framework/leaving/kept/useKeptText';
import { extractErrorMsg } from '@/framework/rest/normalizeApiError';
import { useI18n } from '@/framework/text/I18nProvider';
import { THREAD_NAME_MAX_LENGTH } from '@/im/model/threads';
import { VoiceInputButton } from '@/voice/controls/VoiceInputButton';
import { NameCounter } from './ThreadNameInput';

interface ThreadCreateDialogProps {
  groupNo: string;
  /** Gets the trimmed name. When it rejects, the dialog stays open and says why. */
  onSubmit(name: string): Promise<unknown>;
  onClose(): void;
}

/** Asks for the name of a new thread. It is open for as long as it is drawn, and starts with a name that was refused. */
export function ThreadCreateDialog({ groupNo, onSubmit, onClose }: ThreadCreateDialogProps) {
  const { t } = useI18n();
  const input = useRef<HTMLInputElement>(null);
  const [value, setValue, leave, untilSaved] = useKeptText(`new-thread:${groupNo}`, '');
  const [loading, setLoading] = useState(false);
  const [error, setError] = useState<string>();
  const name = value.trim();
  const canSubmit = name !== '' && name.length <= THREAD_NAME_MAX_LENGTH && !loading;

  function change(text: string) {
    setValue(text);
    setError(undefined);
  }

  async function submit() {
    if (!canSubmit) return;
    setLoading(true);
    setError(undefined);
    const complain = beginDeed('base.module.createThread.failed');
    try {
      await untilSaved(() => sendCreation(() => onSubmit(name)));
      onClose();
    } catch (failure) {
      const text = extractErrorMsg(failure) || t('base.module.createThread.failed');
      complain(text);
      setError(text);
      setLoading(false);
    }
  }

  const footer = (
    <>
      <VZButton disabled={loading} onClick={onClose}>
        {t('base.common.cancel')}
      </VZButton>
      <VZButton variant="primary" disabled={!canSubmit} loading={loading} onClick={submit}>
        {t(loading ? 'base.threadCreate.creating' : 'base.module.createThread.ok')}
      </VZButton>
    </>
  );

  return (
    <VZModal visible title={t('base.module.createThread.title')} footer={footer} onCancel={() => leave(onClose)}>
      <Field
        label={t('base.module.createThread.nameLabel')}
        aside={<NameCounter length={value.length} />}
        error={error}
      >
        {/* Read-only rather than disabled, which would cost it the focus that a second try needs. */}
        <VZInput
          ref={input}
          autoFocus
          value={value}
          error={name.length > THREAD_NAME_MAX_LENGTH}
          readOnly={loading}
          maxLength={THREAD_NAME_MAX_LENGTH}
          placeholder={t('base.module.createThread.namePlaceholder')}
          suffix={
            <VoiceInputButton
              inputRef={input}
              onTranscribed={(text, target, range) => change(withTranscription(value, text, target, range))}
            />
          }
          onChange={change}
          onEnterPress={submit}
        />
      </Field>
    </VZModal>
  );
}
