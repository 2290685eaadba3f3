/*
 * Chooses the dialog for one of the owner's connectors: detail, deletion or the form. The form
 * needs the full McpDetail, which comes either from the open detail dialog or from a fetch of its
 * own. The review state of that detail, not the requested action, decides how the form works.
 */
import { useState } from 'react';
import { useI18n } from '@/framework/text/I18nProvider';
import type { PageToast } from '../../parts/PageToast';
import type { SaveHost } from '../../parts/saveOutcome';
import { useBeforeDialog } from '../../parts/useBeforeDialog';
import { resolveReviewRowState } from '../../rules/rowActions';
import { fetchMcpDetail } from '../connectorApi';
import { McpDeleteConfirmModal } from '../McpDeleteConfirmModal';
import type { McpDetail } from '../records';
import { McpCreateModal, McpDetailModal } from './connectorDialogs';

export type OwnConnectorAction = 'detail' | 'edit' | 'upgrade' | 'delete';

interface OwnConnectorDialogsProps extends SaveHost {
  /** Mount the dialogs anew for another one. */
  action: OwnConnectorAction;
  /**
   * A list row is enough here, since whatever needs more loads it by id.
   */
  item: { id: string; name: string };
  notices: PageToast;
}

/** What the owner of a connector can open of it. */
export function OwnConnectorDialogs(props: OwnConnectorDialogsProps) {
  const { action, item, notices, onDone, onClose } = props;
  const { t } = useI18n();
  const [editing, setEditing] = useState<McpDetail>();
  const onDeleted = () => onDone(t('mcp.delete.success'));

  // The detail dialog hands over its loaded connector, so no second fetch is needed. If neither
  // editing nor upgrading is allowed, the detail stays open and a warning shows.
  function editFromDetail(connector: McpDetail) {
    const { canEdit, canUpgrade } = reviewStateOf(connector);
    if (canEdit || canUpgrade) setEditing(connector);
    else notices.show(t('mcp.review.pendingBlocksEdit'), 'warning');
  }

  // This has to come first: `action` is still `detail` after the switch to the form.
  if (editing) return <Form editing={editing} {...props} />;
  if (action === 'delete') return <McpDeleteConfirmModal item={item} onDeleted={onDeleted} onClose={onClose} />;
  // Only `edit` and `upgrade` are left, and both take the same path.
  if (action !== 'detail') return <LoadedForm {...props} />;
  return <McpDetailModal mcpId={item.id} onEdit={editFromDetail} onDeleted={onDeleted} onClose={onClose} />;
}

/**
 * Shows no form until the detail has arrived; `onClose` goes to the hook along with the fetch.
 */
function LoadedForm(props: OwnConnectorDialogsProps) {
  const editing = useBeforeDialog((signal) => fetchMcpDetail(props.item.id, { signal }), props.onClose);
  return editing && <Form editing={editing} {...props} />;
}

/** What the space has listed takes a new version instead of an edit. */
function Form({ editing, onStored, onDone, onClose }: OwnConnectorDialogsProps & { editing: McpDetail }) {
  const { canUpgrade } = reviewStateOf(editing);
  return (
    <McpCreateModal editing={editing} reviewMode={canUpgrade} onStored={onStored} onDone={onDone} onClose={onClose} />
  );
}

const reviewStateOf = ({ visibility, listingState, displayStatus }: McpDetail) =>
  resolveReviewRowState(visibility, listingState, displayStatus);
