import { type KeyboardEvent, type MouseEvent, type ReactNode, useEffect, useRef, useState } from 'react';
import { useI18n } from '../text/I18nProvider';
import { classNames } from './classNames';
import { VZButton } from './VZButton';
import { type ModalOptions, VZModal } from './VZModal';

/** Gets the click, if there was one. A returned promise keeps the dialog open until it is fulfilled. */
type ConfirmAction = (event?: MouseEvent) => unknown;

export interface ConfirmOptions extends ModalOptions {
  title?: ReactNode;
  content?: ReactNode;
  okText?: ReactNode;
  cancelText?: ReactNode;
  okType?: 'primary' | 'danger';
  /** For a question that Enter must not answer by habit. A dangerous one always does. */
  startsOnCancel?: boolean;
  onOk?: ConfirmAction;
  onCancel?: ConfirmAction;
  /** Neither OK nor Cancel, such as to go on without saving. */
  otherText?: ReactNode;
  onOther?: ConfirmAction;
  width?: number | string;
  className?: string;
}

/** Whoever was writing when the question opened, and types on, hasn't read it. */
const TYPES_ON_MS = 1000;

type ActionName = 'onOk' | 'onCancel' | 'onOther';

export function ConfirmDialog({ options, onClose }: { options: ConfirmOptions; onClose: () => void }) {
  const { t } = useI18n();
  const [pending, setPending] = useState<ActionName>();
  const { title, content, okText, cancelText, okType, closable = false, mask, maskClosable, closeOnEsc } = options;
  const danger = okType === 'danger';
  const { startsOnCancel = danger } = options;

  // A button loses the focus while it is disabled. After a failure it gets it back, so that Enter tries again.
  const pressed = useRef<Element | null>(null);
  useEffect(() => {
    if (!pending && pressed.current instanceof HTMLElement) pressed.current.focus();
  }, [pending]);

  const lastLetterAt = useRef(Number.NEGATIVE_INFINITY);
  const noteLetter = ({ key, timeStamp }: KeyboardEvent) => {
    if (key.length === 1 && key !== ' ') lastLetterAt.current = timeStamp;
  };

  function run(action: ActionName, event?: MouseEvent) {
    const isTypedOn = event?.detail === 0 && event.timeStamp - lastLetterAt.current < TYPES_ON_MS;
    if (pending || isTypedOn) return;
    const result = options[action]?.(event);
    if (!isThenable(result)) return onClose();
    pressed.current = document.activeElement;
    setPending(action);
    // The caller reports its own failure; here it only means that the user may try again.
    result.then(onClose, () => setPending(undefined));
  }

  const shared = { disabled: !!pending, onKeyDown: noteLetter };
  const footer = (
    <>
      {options.onOther && (
        <VZButton {...shared} loading={pending === 'onOther'} onClick={(event) => run('onOther', event)}>
          {options.otherText}
        </VZButton>
      )}
      <VZButton
        autoFocus={startsOnCancel}
        {...shared}
        loading={pending === 'onCancel'}
        onClick={(event) => run('onCancel', event)}
      >
        {cancelText ?? t('base.common.cancel')}
      </VZButton>
      <VZButton
        variant={danger ? 'danger' : 'primary'}
        autoFocus={!startsOnCancel}
        {...shared}
        loading={pending === 'onOk'}
        onClick={(event) => run('onOk', event)}
      >
        {okText ?? t('base.common.ok')}
      </VZButton>
    </>
  );

  return (
    <VZModal
      visible
      title={title}
      ariaLabel={title == null && typeof content === 'string' ? content : undefined}
      width={options.width}
      className={classNames('vz-modal-confirm', options.className)}
      options={{ closable, mask, maskClosable, closeOnEsc }}
      onCancel={pending ? undefined : () => run('onCancel')}
      footer={footer}
    >
      {typeof content === 'string' ? <p className="vz-modal-confirm__text">{content}</p> : content}
    </VZModal>
  );
}

function isThenable(value: unknown): value is PromiseLike<unknown> {
  return typeof value === 'object' && value !== null && 'then' in value && typeof value.then === 'function';
}
