/*
 * Puts the prompt actions in a dialog with a heading, and passes on whatever it doesn't use
 * itself.
 */
import type { ReactNode } from 'react';
import { VZModal } from '@/framework/controls/VZModal';
import { useI18n } from '@/framework/text/I18nProvider';
import { PromptForwardActions, type PromptForwardActionsProps } from './PromptForwardActions';
import './PromptForward.css';

const WIDTH = 920;

/**
 * `disabled` isn't for the caller to set: it follows from an empty prompt.
 */
interface PromptForwardModalProps extends Omit<PromptForwardActionsProps, 'disabled'> {
  visible: boolean;
  title?: string;
  hint?: ReactNode;
  icon?: ReactNode;
  onClose(): void;
}

/** Hands the user a ready-made prompt, to copy or to send to one of their own bots. */
export function PromptForwardModal({ visible, title, hint, icon, onClose, ...actions }: PromptForwardModalProps) {
  const { t } = useI18n();
  // An empty title also falls back to the default, as the heading names the dialog for assistive
  // technology too.
  const heading = title || t('base.promptForward.title');
  const header = (
    <header className="vz-prompt-forward__header">
      {icon}
      <div>
        <h2>{heading}</h2>
        {hint && <p className="vz-prompt-forward__hint">{hint}</p>}
      </div>
    </header>
  );
  // Sending closes the dialog only when no `onForwarded` is given; a caller with its own handler
  // has to close it there.
  return (
    <VZModal visible={visible} width={WIDTH} header={header} ariaLabel={heading} onCancel={onClose}>
      <PromptForwardActions {...actions} disabled={!actions.prompt} onForwarded={actions.onForwarded ?? onClose} />
    </VZModal>
  );
}
