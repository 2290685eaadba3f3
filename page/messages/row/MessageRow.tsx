import type { MouseEvent, MouseEventHandler, ReactNode } from 'react';
import { Checkbox } from '@/framework/controls/Checkbox';
import { classNames } from '@/framework/controls/classNames';
import { openMenuByKey } from '@/framework/controls/contextMenu/menuKeys';
import { useI18n } from '@/framework/text/I18nProvider';
import { MessageStatus } from '@/imClient/records';
import type { CellProps } from '../contracts';
import { type Sender, useSender } from '../sender';
import { Failure } from './Failure';
import { getMessageRow } from './getMessageRow';
import { HeadLine } from './HeadLine';
import { SenderPicture } from './SenderPicture';
import './MessageRow.css';

export interface MessageRowProps extends CellProps {
  /** The body shows its own progress and its own way to try again; the row adds only the reason of a refusal. */
  ownRetry?: boolean;
  /** Shown in place of the sender, for a notice that the service sends in somebody's name. */
  author?: { uid: string; name: string };
  /** Anywhere on the row, outside multi-select mode. */
  onClick?: () => void;
  /** A click with any button inside the body, outside multi-select mode. */
  onBodyClick?: MouseEventHandler;
  /** Under the body, outside what takes the focus. */
  footer?: ReactNode;
  children?: ReactNode;
}

/** What every message of a sender stands in: picture, head line, check box, menu, and the state of its delivery. */
export function MessageRow(props: MessageRowProps) {
  const { message, context, author, ownRetry, onClick, onBodyClick, footer, children } = props;
  const { t } = useI18n();
  const sentBy = useSender(message);
  const sender: Sender = author ? { kind: 'person', ...author } : sentBy;
  const row = { ...getMessageRow(message, context), ...(author && { isContinue: false }) };
  const label = `${sender.name} ${row.timestamp}`.trim();
  const canOpenSender = !row.selectionMode && sender.kind !== 'webhook';
  const edited = message.remoteExtra.isEdit && <small className="vz-msg-row__note">{t('base.message.edited')}</small>;

  const toggle = () => context.checkeMessage(message.message, !row.isSelected);

  function click(event: MouseEvent<HTMLElement>) {
    const isOnCheckbox = event.target instanceof Element && event.target.closest('.vz-msg-row__checkbox');
    if (!isInside(event) || isOnCheckbox) return;
    if (row.showCheckbox) toggle();
    else if (!row.selectionMode) onClick?.();
  }

  function openMenu(event: MouseEvent<HTMLElement>) {
    if (!isInside(event)) return;
    if (row.hasMenu) return context.showContextMenus(message, event);
    event.preventDefault();
    event.stopPropagation();
  }

  return (
    // biome-ignore lint/a11y/useKeyWithClickEvents: the keyboard has the check box and the body's own controls
    <article
      className={classNames(
        'vz-msg-row',
        message.send && 'vz-msg-row--send',
        row.isContinue && 'vz-msg-row--continue',
        row.selectionMode && 'vz-msg-row--selection-mode',
        row.showCheckbox && 'vz-msg-row--selecting',
        row.isSelected && 'vz-msg-row--selected',
        row.isActive && 'vz-msg-row--active',
      )}
      onClick={click}
      onContextMenu={openMenu}
    >
      {row.showCheckbox && (
        <Checkbox className="vz-msg-row__checkbox" checked={row.isSelected} ariaLabel={label} onChange={toggle} />
      )}
      {row.isContinue ? (
        <div className="vz-msg-row__margin">
          {edited}
          <time className="vz-msg-row__note vz-msg-row__hover-time">{row.timeOnly}</time>
        </div>
      ) : (
        <SenderPicture
          sender={sender}
          onClick={canOpenSender ? (event) => context.onTapAvatar(sender.uid, event) : undefined}
        />
      )}
      <div className="vz-msg-row__content">
        {!row.isContinue && (
          <HeadLine sender={sender} onNameClick={canOpenSender ? () => context.showUser(sender.uid) : undefined}>
            {edited}
            {row.timestamp && <time className="vz-msg-row__note">{row.timestamp}</time>}
          </HeadLine>
        )}
        {/* biome-ignore lint/a11y/useSemanticElements: a message is no set of form fields */}
        <div
          className="vz-msg-row__body"
          role="group"
          aria-label={label}
          tabIndex={row.hasMenu ? 0 : undefined}
          onKeyDown={row.hasMenu ? openMenuByKey : undefined}
          onClick={row.selectionMode ? undefined : onBodyClick}
          onAuxClick={row.selectionMode ? undefined : onBodyClick}
        >
          {children}
          {message.status === MessageStatus.waiting && !ownRetry && (
            <small className="vz-msg-row__note vz-msg-row__waiting">{t('base.message.sending')}</small>
          )}
        </div>
        {message.status === MessageStatus.failed && (
          <Failure message={message} context={context} reasonOnly={ownRetry} />
        )}
        {footer}
      </div>
    </article>
  );
}

/** React also hands a row the events of the dialogs and viewers that its cell has opened. */
function isInside({ currentTarget, target }: MouseEvent<HTMLElement>): boolean {
  return target instanceof Node && currentTarget.contains(target);
}
