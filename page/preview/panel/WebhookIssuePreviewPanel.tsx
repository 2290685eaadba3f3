/*
 * Opens a linked task in the resizable right panel, with content that comes from a registered
 * endpoint. The target passes through to that endpoint together with `onClose`, so the extension
 * can close the panel itself. If the endpoint yields nothing, an empty state takes its place, with
 * a link to the source when the address passes the check.
 */
import { ZERuv } from '@/framework/app/ZERuv';
import { EmptyState } from '@/framework/controls/EmptyState';
import { ErrorBoundary } from '@/framework/controls/ErrorBoundary';
import { isSafeUrl } from '@/framework/format/security';
import type { WebhookIssuePreviewParam } from '@/framework/registry/slots';
import { useI18n } from '@/framework/text/I18nProvider';
import { ResizableRightPanel } from './ResizableRightPanel';
import type { ResizablePanelSize } from './RightPanelVM';

/**
 * A container of 960 pixels is just wide enough for two columns, and three quarters of it are 720,
 * so the default of 760 is narrowed there without being stored.
 */
const WEBHOOK_ISSUE_PREVIEW_SIZE: ResizablePanelSize = {
  minWidth: 480,
  defaultWidth: 760,
  maxWidth: 1200,
  storageKey: 'vz-webhook-issue-preview-panel-width',
  maxContainerRatio: 0.75,
};

interface WebhookIssuePreviewProps {
  target: WebhookIssuePreviewParam;
  onClose(): void;
}

/** The task that a webhook's message links to. An extension draws it. */
export function WebhookIssuePreviewPanel({ target, onClose }: WebhookIssuePreviewProps) {
  const { t } = useI18n();
  return (
    <ResizableRightPanel
      className="vz-webhook-issue-preview"
      size={WEBHOOK_ISSUE_PREVIEW_SIZE}
      title={t('base.message.webhookPreview.title', { values: { identifier: target.issueIdentifier } })}
      closeLabel={t('base.message.webhookPreview.close')}
      onClose={onClose}
    >
      <ErrorBoundary moduleName={t('base.message.webhookPreview.moduleName')}>
        <IssueDetail target={target} onClose={onClose} />
      </ErrorBoundary>
    </ResizableRightPanel>
  );
}

/**
 * A component of its own so that the endpoint is called inside the `ErrorBoundary`. Called in the
 * panel's own render, an error thrown by the extension would escape it.
 */
function IssueDetail({ target, onClose }: WebhookIssuePreviewProps) {
  const { t } = useI18n();
  const link = isSafeUrl(target.sourceUrl) && (
    <a href={target.sourceUrl} target="_blank" rel="noopener noreferrer">
      {t('base.message.webhookPreview.openSource')}
    </a>
  );
  return (
    ZERuv.endpoints.chatWebhookIssuePreview({ ...target, onClose }) || (
      <EmptyState title={t('base.message.webhookPreview.unavailable')} action={link} />
    )
  );
}
