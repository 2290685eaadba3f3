/*
 * Draws the page's content and, after it, whichever shared overlays the host holds at the moment.
 * One OverlayHostVM keeps that state; it goes out through `onContext`, and the overlays here
 * report their closing back to it.
 */
import { type ReactNode, useEffect } from 'react';
import { ProfileDialog } from '@/contacts/profile/ProfileDialog';
import { ConfirmDialog } from '@/framework/controls/ConfirmDialog';
import { VZModal } from '@/framework/controls/VZModal';
import type { OverlayHost } from '@/framework/registry/slots';
import { useViewModel } from '@/framework/viewModel/useViewModel';
import { ForwardPickerPresentation, forwardPickerCode } from './forward/ForwardPickerPresentation';
import { JoinOrgDialog } from './overlay/JoinOrgDialog';
import { OverlayHostVM } from './overlay/OverlayHostVM';

interface Props {
  /** Gets the host once it is placed. */
  onContext?: (host: OverlayHost) => void;
  children?: ReactNode;
}

/** The place around the main window's content for the overlays that any feature may open. */
export function VZBase({ onContext, children }: Props) {
  const host = useViewModel(() => new OverlayHostVM());
  const { profile, alert, globalModal, invitation } = host;
  const forward = host.forwards.open;

  // Runs again when `onContext` changes identity, so an inline callback would get the same host
  // after each render.
  useEffect(() => {
    onContext?.(host);
  }, [onContext, host]);
  // The arrow hands on what `fetchAhead` returns, which React takes as the effect's cleanup.
  useEffect(() => forwardPickerCode.fetchAhead(), []);

  // The uid in the key gives another person's profile a fresh dialog instead of the former one's
  // state. For an alert, the options after the spread win over its own, so `maskClosable` stays
  // false.
  return (
    <>
      {children}
      {profile && <ProfileDialog key={`profile ${profile.target.uid}`} {...profile} onClose={host.hideUserInfo} />}
      {forward && <ForwardPickerPresentation key={forward.key} options={forward.picker} />}
      {alert && (
        <ConfirmDialog
          options={{ ...alert, closable: true, maskClosable: false, onOk: () => void alert.onOk?.() }}
          onClose={() => host.closeAlert(alert)}
        />
      )}
      {globalModal && (
        <VZModal visible {...globalModal} options={{ closable: globalModal.closable }}>
          {globalModal.body}
        </VZModal>
      )}
      {invitation && <JoinOrgDialog invitation={invitation} onClose={host.hideJoinOrgInfo} />}
    </>
  );
}
