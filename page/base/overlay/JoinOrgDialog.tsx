/*
 * Shows the service's join page in a frame within a modal, and leaves the modal empty unless
 * organisation, inviter and code are all non-empty.
 */
import { ZERuv } from '@/framework/app/ZERuv';
import { VZModal } from '@/framework/controls/VZModal';
import { useI18n } from '@/framework/text/I18nProvider';
import type { OrgInvitation } from './OverlayHostVM';
import './JoinOrgDialog.css';

/** The page that answers an invitation belongs to the service. */
export function JoinOrgDialog({ invitation, onClose }: { invitation: OrgInvitation; onClose(): void }) {
  const { t } = useI18n();
  const { orgId, inviterUid, code } = invitation;
  const title = t('base.vzBase.joinOrganization');
  // Only a `v1/` at the very end is cut off: a base ending in `/api/v1/` becomes `/api/`, and any
  // other stays whole.
  const service = ZERuv.apiClient.config.apiURL.replace(/v1\/$/, '');
  const query = new URLSearchParams({ org_id: orgId, uid: inviterUid, code });
  return (
    <VZModal visible title={title} options={{ mask: false }} onCancel={onClose}>
      {orgId && inviterUid && code && (
        <iframe
          className="vz-join-org__frame"
          title={title}
          src={`${service}web/join_org.html?${query}`}
          sandbox="allow-scripts allow-same-origin"
        />
      )}
    </VZModal>
  );
}
