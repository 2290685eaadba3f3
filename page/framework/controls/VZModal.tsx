import { X } from 'lucide-react';
import { type CSSProperties, type ReactNode, useId } from 'react';
import type { Place } from '../leaving/places';
import { PlaceContext, useInnerPlace } from '../leaving/useUnfinishedWork';
import { useI18n } from '../text/I18nProvider';
import { classNames } from './classNames';
import { DialogLayer } from './DialogLayer';
import { VZButton } from './VZButton';
import './VZModal.css';

const SIZE_MAP = { md: 400, lg: 720, full: '80%' } as const;

export interface ModalOptions {
  /** Whether there is a close button in the corner. */
  closable?: boolean;
  /** Whether the page behind is dimmed. */
  mask?: boolean;
  maskClosable?: boolean;
  closeOnEsc?: boolean;
}

interface FooterConfig {
  onOk?: () => void;
  /** For a “Cancel” that loses too little for a question. */
  onCancel?: () => void;
  okText?: ReactNode;
  cancelText?: ReactNode;
  isOkLoading?: boolean;
  isCancelDisabled?: boolean;
  isDanger?: boolean;
}

export interface VZModalProps {
  /** The caller owns it: the modal never hides itself. */
  visible?: boolean;
  /** Called only after the user has agreed to lose what is unfinished in the dialog. */
  onCancel?: () => void;
  /** Of an owner that has further ways out of the dialog. */
  place?: Place;
  title?: ReactNode;
  /** Replaces the title row. */
  header?: ReactNode;
  /** Names a dialog that shows no title. */
  ariaLabel?: string;
  size?: keyof typeof SIZE_MAP;
  width?: number | string;
  /** Wins over `footerConfig`; null means no footer. */
  footer?: ReactNode;
  footerConfig?: FooterConfig;
  options?: ModalOptions;
  className?: string;
  style?: CSSProperties;
  bodyStyle?: CSSProperties;
  children?: ReactNode;
}

/** The one modal dialog. Of several, the one opened last lies on top. */
export function VZModal(props: VZModalProps) {
  const { t } = useI18n();
  const titleId = useId();
  const ownPlace = useInnerPlace();
  const { onCancel, place = ownPlace, title, header, size = 'md', width = SIZE_MAP[size] } = props;
  const { closable = true, mask = true, maskClosable = true, closeOnEsc = true } = props.options ?? {};
  const cancel = () => onCancel && place.leave(onCancel);
  if (!props.visible) return null;

  const showsTitle = header == null && title != null;

  return (
    <DialogLayer
      label={props.ariaLabel}
      labelledBy={showsTitle ? titleId : undefined}
      onEscape={closeOnEsc ? cancel : undefined}
    >
      <div
        className={classNames('vz-modal-mask', !mask && 'vz-modal-mask--clear')}
        aria-hidden
        onClick={maskClosable ? cancel : undefined}
      />
      <div className={classNames('vz-modal', props.className)} style={{ width, ...props.style }}>
        <div className="vz-modal-content">
          <div className="vz-modal-shell">
            {closable && (
              <VZButton
                className="vz-modal-custom-close-btn"
                variant="ghost"
                iconOnly
                icon={<X />}
                aria-label={t('base.common.close')}
                onClick={cancel}
              />
            )}
            {showsTitle ? (
              <h2 id={titleId} className="vz-modal-title">
                {title}
              </h2>
            ) : (
              header
            )}
            <div className="vz-modal-body" style={props.bodyStyle}>
              <PlaceContext value={place}>{props.children}</PlaceContext>
            </div>
            {resolveFooter(props.footer, props.footerConfig, cancel)}
          </div>
        </div>
      </div>
    </DialogLayer>
  );
}

function resolveFooter(footer: ReactNode, config: FooterConfig | undefined, onCancel: () => void): ReactNode {
  const content = footer === undefined && config?.onOk ? <FooterButtons onCancel={onCancel} {...config} /> : footer;
  return content == null ? null : <div className="vz-modal-footer">{content}</div>;
}

function FooterButtons({
  onOk,
  onCancel,
  okText,
  cancelText,
  isOkLoading,
  isCancelDisabled,
  isDanger,
}: FooterConfig & { onCancel: () => void }) {
  const { t } = useI18n();
  return (
    <>
      <VZButton disabled={isCancelDisabled} onClick={onCancel}>
        {cancelText ?? t('base.common.cancel')}
      </VZButton>
      <VZButton variant={isDanger ? 'danger' : 'primary'} loading={isOkLoading} onClick={() => onOk?.()}>
        {okText ?? t('base.common.ok')}
      </VZButton>
    </>
  );
}
