import { TriangleAlert } from 'lucide-react';
import { type ReactNode, useEffect, useRef, useState } from 'react';
import { beginDeed } from '@/framework/controls/deed';
import { VZModal } from '@/framework/controls/VZModal';
import { messageOf } from '../client/skillRequest';
import './DeleteDialog.css';

interface DeleteDialogProps {
  texts: {
    title: string;
    /** Names what goes. */
    question: ReactNode;
    warning?: string;
    cancel: string;
    confirm: string;
    /** For a failure without a message. */
    failed: string;
  };
  /** Deletes. A failure is shown in the dialog, which stays open. */
  onDelete(): Promise<unknown>;
  /** Called after the deletion, before the dialog closes. */
  onDeleted?(): void;
  onClose(): void;
}

/** Asks before something is gone for good, and shows when it couldn't be deleted. Mount it for one question. */
export function DeleteDialog({ texts, onDelete, onDeleted, onClose }: DeleteDialogProps) {
  const [isDeleting, setDeleting] = useState(false);
  const [error, setError] = useState('');

  const isOpen = useRef(false);
  useEffect(() => {
    isOpen.current = true;
    return () => {
      isOpen.current = false;
    };
  }, []);

  async function confirm() {
    setError('');
    setDeleting(true);
    const complain = beginDeed('mcp.delete.failed');
    try {
      await onDelete();
    } catch (failure) {
      const message = messageOf(failure, texts.failed);
      // The dialog may be closed meanwhile, and then has no place for the failure.
      if (!isOpen.current) complain(message);
      setError(message);
      setDeleting(false);
      return;
    }
    onDeleted?.();
    if (isOpen.current) onClose();
  }

  return (
    <VZModal
      visible
      title={texts.title}
      onCancel={onClose}
      footerConfig={{
        onOk: confirm,
        okText: texts.confirm,
        cancelText: texts.cancel,
        isOkLoading: isDeleting,
        isCancelDisabled: isDeleting,
        isDanger: true,
      }}
    >
      <div className="vz-delete-dialog">
        <TriangleAlert aria-hidden />
        <div>
          <b>{texts.question}</b>
          {texts.warning && <p>{texts.warning}</p>}
          {error && (
            <p role="alert" className="vz-delete-dialog__error">
              {error}
            </p>
          )}
        </div>
      </div>
    </VZModal>
  );
}
