import { type RefObject, useEffect } from 'react';
import { classNames } from '@/framework/controls/classNames';
import { VZInput } from '@/framework/controls/VZInput';
import { useKeptText } from '@/framework/leaving/kept/useKeptText';
import { useI18n } from '@/framework/text/I18nProvider';
import { THREAD_NAME_MAX_LENGTH } from '@/im/model/threads';
import './threadName.css';

interface ThreadNameInputProps {
  ref: RefObject<HTMLInputElement | null>;
  threadId: string;
  defaultValue: string;
  onEnter(): void;
}

/** The field of the rename dialog. It takes any length, so that a pasted name can be cut by hand. */
export function ThreadNameInput({ ref, threadId, defaultValue, onEnter }: ThreadNameInputProps) {
  const { t } = useI18n();
  const [value, setValue] = useKeptText(`thread-name:${threadId}`, defaultValue);
  // After the dialog has given the focus to its button.
  useEffect(() => {
    ref.current?.focus();
    ref.current?.select();
  }, [ref]);

  return (
    <div className="vz-thread-name">
      <VZInput
        ref={ref}
        aria-label={t('base.module.createThread.nameLabel')}
        value={value}
        error={value.length > THREAD_NAME_MAX_LENGTH}
        onChange={setValue}
        onEnterPress={onEnter}
      />
      <NameCounter length={value.length} />
    </div>
  );
}

export function NameCounter({ length }: { length: number }) {
  const isOver = length > THREAD_NAME_MAX_LENGTH;
  return (
    <span className={classNames('vz-thread-name__counter', isOver && 'vz-thread-name__counter--over')}>
      {length} / {THREAD_NAME_MAX_LENGTH}
    </span>
  );
}
