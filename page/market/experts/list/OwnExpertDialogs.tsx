/*
 * Turns the one `dialog` value held by the parent into the matching modal. The parent owns that
 * state, so moving on to another dialog or closing goes through `onShow`, and results go back
 * through `onStored` and `onDone`.
 */
import { useI18n } from '@/framework/text/I18nProvider';
import type { EditableExpert } from '../dialogs/ExpertEditVM';
import { ExpertDeleteConfirmModal } from '../ExpertDeleteConfirmModal';
import { loadExpertReviewSnapshot } from '../expertApi';
import { ExpertBotPublishModal, ExpertDetailModal, ExpertEditModal, ReviewSubmitModal } from './expertDialogs';

export interface OwnExpertDialog {
  /**
   * The rows of `MyExperts` open four of these. 'botUpdate' is reached from within the edit
   * dialog, through `onEditContent`.
   */
  kind: 'detail' | 'edit' | 'botUpdate' | 'upgrade' | 'delete';
  item: EditableExpert;
}

interface OwnExpertDialogsProps {
  dialog: OwnExpertDialog;
  /** One dialog can lead to another; without one all are closed. */
  onShow(dialog: OwnExpertDialog | undefined): void;
  /** Something was saved, though the dialog stays open. */
  onStored(): void;
  onDone(notice: string): void;
}

/** What the owner of an expert or a squad can open of it. */
export function OwnExpertDialogs({ dialog, onShow, onStored, onDone }: OwnExpertDialogsProps) {
  const { t } = useI18n();
  const { kind, item } = dialog;
  // Closing means showing nothing: the parent mounts this component only while it has a dialog.
  const close = () => onShow(undefined);
  switch (kind) {
    case 'detail':
      return <ExpertDetailModal item={item} onClose={close} />;
    case 'edit':
      return (
        <ExpertEditModal
          item={item}
          onStored={onStored}
          onDone={onDone}
          onEditContent={() => onShow({ kind: 'botUpdate', item })}
          onClose={close}
        />
      );
    // The same modal publishes a new expert in `MyExperts`; here `editingId` names the existing
    // one to work on.
    case 'botUpdate':
      return <ExpertBotPublishModal kind={item.kind} editingId={item.id} onClose={close} />;
    case 'upgrade':
      return (
        <ReviewSubmitModal
          target={{
            pluginId: item.id,
            name: item.name,
            version: item.version,
            isUpgrade: true,
            // Passed as a function, so rendering the modal's target requests nothing by itself.
            loadSnapshot: () => loadExpertReviewSnapshot(item.id),
          }}
          onSubmitted={onDone}
          onClose={close}
        />
      );
    case 'delete':
      return (
        <ExpertDeleteConfirmModal item={item} onDeleted={() => onDone(t('mcp.expert.deleteSuccess'))} onClose={close} />
      );
  }
}
