/*
 * Shows a connector's detail, or loads the connector and opens its form. Editing from the detail
 * swaps it for the form, using the record that the detail hands over, so nothing is loaded twice.
 * Both ways meet in one form, which decides from the connector's state whether it takes a new
 * version.
 */
import { useState } from 'react';
import { useI18n } from '@/framework/text/I18nProvider';
import { fetchMcpDetail } from '../connectors/connectorApi';
import { McpCreateModal, McpDetailModal } from '../connectors/list/connectorDialogs';
import type { McpDetail } from '../connectors/records';
import { resolveReviewRowState } from '../rules/rowActions';
import type { AssetDialogsProps } from './AssetDialogs';
import { useBeforeDialog } from './useBeforeDialog';

export function ConnectorDialogs(props: AssetDialogsProps) {
  const { request, notices, onDone, onClose } = props;
  const { t } = useI18n();
  const [editing, setEditing] = useState<McpDetail>();

  function editFromDetail(connector: McpDetail) {
    const { visibility, listingState, displayStatus } = connector;
    const { canEdit, canUpgrade } = resolveReviewRowState(visibility, listingState, displayStatus);
    // A refused edit leaves the detail open under the warning.
    if (canEdit || canUpgrade) setEditing(connector);
    else notices.show(t('mcp.review.pendingBlocksEdit'), 'warning');
  }

  // Comes before the look at the action, which is still "detail" when editing began there.
  if (editing) return <Form editing={editing} {...props} />;
  if (request.action !== 'detail') return <LoadedForm {...props} />;
  return (
    <McpDetailModal
      mcpId={request.asset.id}
      onEdit={editFromDetail}
      onDeleted={() => onDone(t('mcp.delete.success'))}
      onClose={onClose}
    />
  );
}

/**
 * A component of its own, because its hook must run on every render but the loading is wanted only
 * for a form. It draws nothing until the connector is there.
 */
function LoadedForm(props: AssetDialogsProps) {
  const editing = useBeforeDialog((signal) => fetchMcpDetail(props.request.asset.id, { signal }), props);
  return editing && <Form editing={editing} {...props} />;
}

/** What the space has listed takes a new version instead of an edit. */
function Form({ editing, onStored, onDone, onClose }: AssetDialogsProps & { editing: McpDetail }) {
  const { visibility, listingState, displayStatus } = editing;
  const { canUpgrade } = resolveReviewRowState(visibility, listingState, displayStatus);
  return (
    <McpCreateModal editing={editing} reviewMode={canUpgrade} onStored={onStored} onDone={onDone} onClose={onClose} />
  );
}
