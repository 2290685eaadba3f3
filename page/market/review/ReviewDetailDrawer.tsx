/*
 * Shows one review request in a dialog and lets a reviewer approve or reject it. The view model
 * loads the request and carries out the decision; approval runs straight from its button, while
 * rejection first opens ReasonModal on top. Both end in finish, which tells the caller of a
 * success and then closes. The parts below only render the request they are given, from the head
 * with its tags to the facts, the relations and the readme.
 */
import { useState } from 'react';
import { Notice } from '@/framework/controls/Notice';
import { Skeleton } from '@/framework/controls/Skeleton';
import { VZButton } from '@/framework/controls/VZButton';
import { VZModal } from '@/framework/controls/VZModal';
import { useI18n } from '@/framework/text/I18nProvider';
import { useViewModel } from '@/framework/viewModel/useViewModel';
import { isJsonObject } from '@/imClient/frames';
import { DetailHead } from '../parts/DetailHead';
import { FactsTable } from '../parts/FactsTable';
import { PluginIcon } from '../parts/PluginIcon';
import { PluginMarkdown } from '../parts/PluginMarkdown';
import type { PluginRelation, ReviewRequest } from '../records/reviews';
import { pluginTypeLabel, reviewKindLabel } from '../records/vocabulary';
import { formatFullDateTime } from '../rules/formats';
import { parseFrontmatter } from '../rules/frontmatter';
import { ReasonModal } from './ReasonModal';
import { ReviewDetailVM } from './ReviewDetailVM';
import './review.css';

interface ReviewDetailDrawerProps {
  reviewId: string;
  /** The service took a decision. The dialog closes afterwards. */
  onDecided(): void;
  onClose(): void;
}

/** All that a reviewer needs to know of one request. Mount it for one opening. */
export function ReviewDetailDrawer({ reviewId, onDecided, onClose }: ReviewDetailDrawerProps) {
  const { t } = useI18n();
  // The model is built for this one id, hence the rule to mount the drawer anew for each opening.
  const vm = useViewModel(() => new ReviewDetailVM(reviewId));
  const [isRejecting, setRejecting] = useState(false);
  const { request, isDeciding, error } = vm;
  // Closing does nothing while a decision is under way, so its outcome still finds the dialog
  // open.
  const close = () => !isDeciding && onClose();

  // Takes the decision as a promise already started, which lets approval and rejection share the
  // same ending. The answer is passed on because the rejection dialog needs it to tell success
  // from failure.
  async function finish(decision: Promise<boolean>): Promise<boolean> {
    const isDone = await decision;
    // After a failure the drawer stays open, and the error of the view model shows in it.
    if (isDone) {
      onDecided();
      onClose();
    }
    return isDone;
  }

  // Drawn only for a pending request; for a handled one the footer is null. All three are blocked
  // during a decision, so a second one can't be started from here.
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
  // Offered with any error, whether loading or deciding failed, and it loads the request again.
  const retry = (
    <VZButton size="sm" disabled={isDeciding} onClick={vm.load}>
      {t('skillMarket.list.retry')}
    </VZButton>
  );

  // A request that is already there stays visible during a reload, since the skeleton shows only
  // without one. The rejection dialog is a sibling of the main one and needs the request for its
  // plugin name.
  return (
    <>
      <VZModal
        visible
        size="lg"
        ariaLabel={request?.pluginName ?? t('skillMarket.common.loading')}
        header={request && <Head request={request} />}
        className="vz-review-detail"
        footer={request?.status === 'pending' ? buttons : null}
        onCancel={close}
      >
        {error && (
          <Notice tone="error" action={retry}>
            {error}
          </Notice>
        )}
        {vm.isLoading && !request && <Skeleton label={t('skillMarket.common.loading')} face={0} />}
        {request && <Body request={request} />}
      </VZModal>
      {isRejecting && request && (
        <ReasonModal
          deed="reject"
          pluginName={request.pluginName}
          onConfirm={async (reason) => ((await finish(vm.reject(reason))) ? undefined : vm.error || undefined)}
          onClose={() => setRejecting(false)}
        />
      )}
    </>
  );
}

function Head({ request }: { request: ReviewRequest }) {
  const { pluginName, pluginType, pluginIconUrl, kind, version } = request;
  return (
    <DetailHead
      icon={<PluginIcon icon={pluginIconUrl} name={pluginName} size={40} />}
      title={pluginName}
      tags={[pluginTypeLabel(pluginType), reviewKindLabel(kind), `v${version}`]}
    />
  );
}

/**
 * The upgrade notice needs a current version to compare with, and the reason shows for a rejected
 * request only. An empty list of relations still gets its section, which then says that there are
 * none; without a list the section is left out.
 */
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
      {readmeContent && <Readme text={readmeContent} />}
    </>
  );
}

function Fields({ request }: { request: ReviewRequest }) {
  const { t } = useI18n();
  const { changelog, reviewerName, reviewedAt } = request;
  // "as const" makes a pair of the two texts; otherwise it would be an array of any length.
  const fact = (name: string, value: string) => [name, value] as const;
  // A missing changelog, reviewer or review time leaves an empty text or undefined in the list.
  // The filter at the end keeps the pairs only, as typeof calls an array "object".
  const rows = [
    fact(t('skillMarket.review.fieldType'), pluginTypeLabel(request.pluginType)),
    fact(t('skillMarket.review.fieldApplicant'), request.applicantName),
    fact(t('skillMarket.review.fieldSubmittedAt'), formatFullDateTime(request.submittedAt)),
    fact(t('skillMarket.review.fieldKind'), reviewKindLabel(request.kind)),
    fact(t('skillMarket.review.fieldVersion'), `v${request.version}`),
    changelog && fact(t('skillMarket.review.fieldChangelog'), changelog),
    reviewerName && fact(t('skillMarket.review.fieldReviewer'), reviewerName),
    reviewedAt && fact(t('skillMarket.review.fieldReviewedAt'), formatFullDateTime(reviewedAt)),
  ].filter((row) => typeof row === 'object');
  return <FactsTable rows={rows} />;
}

/** The head of a SKILL.md stands in a table, as on the market. */
function Readme({ text }: { text: string }) {
  // Splits the text so that the head isn't rendered a second time as markdown. Without rows there
  // is no table.
  const { rows, body } = parseFrontmatter(text);
  return (
    <section className="vz-review-detail__readme">
      {rows.length > 0 && <FactsTable rows={rows} />}
      <PluginMarkdown text={body} />
    </section>
  );
}

/** As they were when the request was made. */
function Relations({ relations }: { relations: readonly PluginRelation[] }) {
  const { t } = useI18n();
  // A relation without an id gets a key from its type, target and sort order. The order is
  // compared with undefined so that 0 still shows as "#0"; filter then drops absent parts, which
  // gives a line such as "skill · uses · #0". Data is printed only if it is an object with at
  // least one key.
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
