/*
 * Maps each kind of join screen to its component and passes the gate's callbacks on, onJoined to
 * the join page and onDismissApproval to the approval result. The landing and the space gate get
 * no callback. The switch has no default, so a new kind in JoinScreen needs a case here.
 */
import { InviteLanding } from '../invite/InviteLanding';
import { JoinApprovalResult } from '../invite/JoinApprovalResult';
import { WaitingPage } from '../invite/JoinCard';
import { JoinSpacePage } from '../invite/JoinSpacePage';
import { SpaceGate } from '../invite/SpaceGate';
import type { JoinScreen } from './chooseScreen';

interface JoinScreensProps {
  screen: JoinScreen;
  onJoined: () => void;
  onDismissApproval: () => void;
}

/** These screens lead into one another, so they come as one download. */
export function JoinScreens({ screen, onJoined, onDismissApproval }: JoinScreensProps) {
  switch (screen.kind) {
    case 'approval':
      return <JoinApprovalResult status={screen.status} onDismiss={onDismissApproval} />;
    case 'joinSpace':
      return <JoinSpacePage onSuccess={onJoined} />;
    case 'inviteLanding':
      return <InviteLanding inviteCode={screen.inviteCode} />;
    case 'spaceGate':
      return <SpaceGate />;
    case 'leaving':
      return <WaitingPage />;
  }
}
