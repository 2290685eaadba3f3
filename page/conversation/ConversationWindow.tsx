/*
 * Draws one conversation as an optional header line above a ConversationSurface. The window's own
 * props shape the outer div and the header, and the rest go on to the surface. While a selection
 * is active its line replaces the title line, and it appears even where headerMode has switched
 * the normal header off. The back and cancel buttons run their callbacks through one wrapper that
 * keeps the click from bubbling.
 */
import { ArrowLeft } from 'lucide-react';
import type { MouseEvent, ReactNode, Ref } from 'react';
import { classNames } from '@/framework/controls/classNames';
import { IconButton } from '@/framework/controls/IconButton';
import { VZButton } from '@/framework/controls/VZButton';
import { useI18n } from '@/framework/text/I18nProvider';
import { ConversationSurface, type ConversationSurfaceProps } from './ConversationSurface';
import './ConversationWindow.css';

interface Header {
  onBack?(): void;
  avatar?: ReactNode;
  title: ReactNode;
  titleClassName?: string;
  actions?: ReactNode;
}

interface SelectionHeader {
  /**
   * While this is false the object may stay in place: the title line is shown, or no header at all
   * in "selection-only" mode.
   */
  active: boolean;
  label: ReactNode;
  cancelLabel: ReactNode;
  onCancel(): void;
}

interface ConversationWindowProps extends ConversationSurfaceProps {
  header: Header;
  /** "selection-only" is for a host that has a header of its own. */
  headerMode?: 'full' | 'selection-only';
  /** Takes the header's place while it is active. */
  selection?: SelectionHeader;
  surfaceRef?: Ref<HTMLDivElement>;
  /** Something lies over the window, and neither keyboard nor screen reader may reach it. */
  inactive?: boolean;
}

export function ConversationWindow(props: ConversationWindowProps) {
  // A prop that isn't named here falls into the rest and reaches the surface, so className and
  // style must be taken out for the outer div to have them to itself.
  const { header, headerMode = 'full', selection, surfaceRef, inactive, className, style, ...surface } = props;
  return (
    <div
      ref={surfaceRef}
      className={classNames('vz-chat-content-chat', className)}
      style={style}
      inert={inactive}
      aria-hidden={inactive || undefined}
    >
      {(headerMode === 'full' || selection?.active) && (
        <header className="vz-chat-conversation-header" data-desktop-chrome="header">
          {selection?.active ? <SelectionLine {...selection} /> : <TitleLine {...header} />}
        </header>
      )}
      <ConversationSurface {...surface} />
    </div>
  );
}

function TitleLine({ onBack, avatar, title, titleClassName, actions }: Header) {
  const { t } = useI18n();
  return (
    <>
      {onBack && (
        <IconButton
          className="vz-chat-conversation-header-back"
          icon={<ArrowLeft />}
          label={t('base.common.back')}
          onClick={alone(onBack)}
        />
      )}
      {avatar}
      <div className={classNames('vz-chat-conversation-header__title', titleClassName)}>{title}</div>
      <div className="vz-chat-conversation-header__actions">{actions}</div>
    </>
  );
}

function SelectionLine({ label, cancelLabel, onCancel }: SelectionHeader) {
  return (
    <>
      <p className="vz-chat-conversation-header__title vz-chat-conversation-header__title--selection" role="status">
        {label}
      </p>
      <VZButton onClick={alone(onCancel)}>{cancelLabel}</VZButton>
    </>
  );
}

/** The click reaches nothing behind the button. */
function alone(action: () => void) {
  // Propagation is stopped before the action runs, so the click stays contained even if the action
  // throws.
  return (event: MouseEvent) => {
    event.stopPropagation();
    action();
  };
}
