import { useState } from 'react';
import { type OwnExpertDialog, OwnExpertDialogs } from '../experts/list/OwnExpertDialogs';
import type { PageToast } from '../parts/PageToast';
import type { Skill } from '../records/skills';
import { type RowType, rowTypeOf } from '../records/vocabulary';
import { ConnectorDialogs } from './ConnectorDialogs';
import { SkillDialogs } from './SkillDialogs';

/** What the table of all assets asks for. */
export interface AssetRequest {
  action: 'detail' | 'edit' | 'upgrade';
  asset: Skill;
}

export interface AssetDialogsProps {
  /** Mount the dialogs anew for another one. */
  request: AssetRequest;
  notices: PageToast;
  /** Something was saved, though the dialog stays open. */
  onStored(): void;
  onDone(notice: string): void;
  onClose(): void;
}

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

function ExpertDialogs({ request: { action, asset }, onStored, onDone, onClose }: AssetDialogsProps) {
  const { id, pluginType, displayName, name, visibility, listingState, version } = asset;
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
