import { RefreshCw } from 'lucide-react';
import { useState } from 'react';
import { Notice } from '@/framework/controls/Notice';
import { Skeleton } from '@/framework/controls/Skeleton';
import { Tag } from '@/framework/controls/Tag';
import { VZButton } from '@/framework/controls/VZButton';
import { VZModal } from '@/framework/controls/VZModal';
import { useI18n } from '@/framework/text/I18nProvider';
import { useViewModel } from '@/framework/viewModel/useViewModel';
import { isJsonObject } from '@/imClient/frames';
import { PluginIcon } from '../parts/PluginIcon';
import { PluginMarkdown } from '../parts/PluginMarkdown';
import type { PluginRelation, ReviewRequest } from '../records/reviews';
import { pluginTypeLabel, reviewKindLabel } from '../records/vocabulary';
import { formatFullDateTime } from '../rules/formats';
import { ReasonModal } from './ReasonModal';
import { ReviewDetailVM } from './ReviewDetailVM';
import './review.css';

interface ReviewDetailDrawerProps {
  reviewId: string;
  /** Whether the user may decide. */
  canReview: boolean;
  /** The service took a decision. The dialog closes afterwards. */
  onDecided(): void;
  onClose(): void;
}

/** All that a reviewer needs to know of one request. Mount it for one opening. */
export function ReviewDetailDrawer({ reviewId, canReview, onDecided, onClose }: ReviewDetailDrawerProps) {
  const { t } = useI18n();
  const vm = useViewModel(() => new ReviewDetailVM(reviewId));
  const [isRejecting, setRejecting] = useState(false);
  const { request, isDeciding, error } = vm;
  const close = () => !isDeciding && onClose();

  async function finish(decision: Promise<boolean>): Promise<boolean> {
    const isDone = await decision;
    if (isDone) {
      onDecided();
      onClose();
    }
    return isDone;
  }

  const buttons = (
    <>
      <VZButton disabled={isDeciding} onClick={close}>
        {t('skillMarket.common.cancel')}
      </VZButton>
      <VZButton variant="danger" disabled={isDeciding} onClick={() => setRejecting(true)}>
        {t('skillMarket.review.reject')}
      </VZButton>
      <VZButton variant="primary" loading={isDeciding} onClick={() => void finish(vm.approve())}>
        {t('skillMarket.review.approveAndPublish')}
      </VZButton>
    </>
  );
  const retry = (
    <VZButton size="sm" icon={<RefreshCw />} disabled={isDeciding} onClick={vm.load}>
      {t('skillMarket.list.retry')}
    </VZButton>
  );

  return (
    <>
      <VZModal
        visible
        size="lg"
        ariaLabel={request?.pluginName ?? t('skillMarket.common.loading')}
        header={request ? <Head request={request} /> : <div className="vz-review-detail__head" />}
        className="vz-review-detail"
        footer={canReview && request?.status === 'pending' ? buttons : null}
        onCancel={close}
      >
        {error && (
          <Notice tone="error" action={retry}>
            {error}
          </Notice>
        )}
        {vm.isLoading && <Skeleton label={t('skillMarket.common.loading')} face={0} />}
        {request && <Body request={request} />}
      </VZModal>
      {isRejecting && request && (
        <ReasonModal
          deed="reject"
          pluginName={request.pluginName}
          onConfirm={async (reason) => ((await finish(vm.reject(reason))) ? undefined : vm.error)}
          onClose={() => setRejecting(false)}
        />
      )}
    </>
  );
}

function Head({ request }: { request: ReviewRequest }) {
  const { pluginName, pluginType, pluginIconUrl, kind, version } = request;
  return (
    <header className="vz-review-detail__head">
      <PluginIcon icon={pluginIconUrl} name={pluginName} size={40} />
      <h2 title={pluginName}>{pluginName}</h2>
      {pluginType && <Tag>{pluginTypeLabel(pluginType)}</Tag>}
      <Tag>{reviewKindLabel(kind)}</Tag>
      <span>v{version}</span>
    </header>
  );
}

function Body({ request }: { request: ReviewRequest }) {
  const { t } = useI18n();
  const { kind, version, currentVersion, status, reason, frozenRelations, readmeContent } = request;
  return (
    <>
      {kind === 'upgrade' && currentVersion && (
        <Notice>
          {t('skillMarket.review.detailUpgradeCallout', { values: { current: currentVersion, next: version } })}
        </Notice>
      )}
      {status === 'rejected' && reason && (
        <Notice tone="warning">
          <b>{t('skillMarket.review.statusRejected')}</b>
          <p>{t('skillMarket.review.reasonLabel', { values: { reason } })}</p>
        </Notice>
      )}
      <Fields request={request} />
      {frozenRelations && <Relations relations={frozenRelations} />}
      {readmeContent && <PluginMarkdown text={readmeContent} />}
    </>
  );
}

function Fields({ request }: { request: ReviewRequest }) {
  const { t } = useI18n();
  const { changelog, reviewerName, reviewedAt } = request;
  const rows = [
    [t('skillMarket.review.fieldType'), pluginTypeLabel(request.pluginType)],
    [t('skillMarket.review.fieldApplicant'), request.applicantName],
    [t('skillMarket.review.fieldSubmittedAt'), formatFullDateTime(request.submittedAt)],
    [t('skillMarket.review.fieldKind'), reviewKindLabel(request.kind)],
    [t('skillMarket.review.fieldVersion'), `v${request.version}`],
    changelog && [t('skillMarket.review.fieldChangelog'), changelog],
    reviewerName && [t('skillMarket.review.fieldReviewer'), reviewerName],
    reviewedAt && [t('skillMarket.review.fieldReviewedAt'), formatFullDateTime(reviewedAt)],
  ].filter((row) => Array.isArray(row));
  return (
    <table className="vz-review-detail__fields">
      <tbody>
        {rows.map(([name, value]) => (
          <tr key={name}>
            <th scope="row">{name}</th>
            <td>{value}</td>
          </tr>
        ))}
      </tbody>
    </table>
  );
}

/** As they were when the request was made. */
function Relations({ relations }: { relations: readonly PluginRelation[] }) {
  const { t } = useI18n();
  return (
    <section className="vz-review-detail__relations">
      <h3>{t('skillMarket.review.relationsTitle')}</h3>
      {relations.length === 0 && <p>{t('skillMarket.review.relationsEmpty')}</p>}
      <ul>
        {relations.map(({ relationId, targetPluginId, targetPluginType, relationType, sortOrder, data }) => (
          <li key={relationId ?? `${relationType} ${targetPluginId} ${sortOrder}`}>
            <b>{targetPluginId}</b>
            {[targetPluginType, relationType, sortOrder !== undefined && `#${sortOrder}`].filter(Boolean).join(' · ')}
            {isJsonObject(data) && Object.keys(data).length > 0 && <pre>{JSON.stringify(data, undefined, 2)}</pre>}
          </li>
        ))}
      </ul>
    </section>
  );
}
