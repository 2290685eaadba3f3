/*
 * Sends a request from the table to the dialogs for the asset's kind. The row type picks a
 * component, and experts and squads share one. Connectors take the action and the asset nearly as
 * they come, while experts need the asset reshaped into a dialog state, which can then move on
 * from the requested dialog to another.
 */
import { useState } from 'react';
import { OwnConnectorDialogs } from '../connectors/list/OwnConnectorDialogs';
import { type OwnExpertDialog, OwnExpertDialogs } from '../experts/list/OwnExpertDialogs';
import type { PageToast } from '../parts/PageToast';
import type { SaveHost } from '../parts/saveOutcome';
import type { Skill } from '../records/skills';
import { type RowType, rowTypeOf } from '../records/vocabulary';
import { SkillDialogs } from './SkillDialogs';

/** What the table of all assets asks for. */
export interface AssetRequest {
  action: 'detail' | 'edit' | 'upgrade';
  asset: Skill;
}

export interface AssetDialogsProps extends SaveHost {
  /** Mount the dialogs anew for another one. */
  request: AssetRequest;
  notices: PageToast;
}

/**
 * The record type demands an entry for each row type, so a new type doesn't compile until it has
 * its dialogs.
 */
const BY_TYPE: Record<RowType, (props: AssetDialogsProps) => React.ReactNode> = {
  skill: SkillDialogs,
  connector: ConnectorDialogs,
  expert: ExpertDialogs,
  squad: ExpertDialogs,
};

/** The same dialogs as in the list of the asset's own kind. */
export function AssetDialogs(props: AssetDialogsProps) {
  const Dialogs = BY_TYPE[rowTypeOf(props.request.asset.pluginType)];
  return <Dialogs {...props} />;
}

function ConnectorDialogs({ request: { action, asset }, ...host }: AssetDialogsProps) {
  return <OwnConnectorDialogs action={action} item={asset} {...host} />;
}

function ExpertDialogs({ request: { action, asset }, onStored, onDone, onClose }: AssetDialogsProps) {
  const { id, pluginType, displayName, name, visibility, listingState, version } = asset;
  // Read once, at mounting: a later request has no effect without a new key. A plugin type of
  // "expert_team" gives a squad and anything else an agent, and an empty display name falls back
  // to the name.
  const [dialog, setDialog] = useState<OwnExpertDialog>(() => ({
    kind: action,
    item: {
      id,
      kind: pluginType === 'expert_team' ? 'squad' : 'agent',
      name: displayName || name,
      visibility,
      listingState,
      version,
    },
  }));
  return (
    <OwnExpertDialogs
      dialog={dialog}
      onShow={(next) => (next ? setDialog(next) : onClose())}
      onStored={onStored}
      onDone={onDone}
    />
  );
}
