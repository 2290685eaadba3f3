/*
 * Lets the user grant access along with the forwarded message, pick a role for it and choose which
 * bots are included. Somebody who may not grant sees only the reason. The bots are listed by
 * person in folds, and just the folding is kept here: ticks, role and switch live in the state
 * that is passed in.
 */
import { ChevronDown, ChevronRight, Lock } from 'lucide-react';
import { type ReactNode, useState } from 'react';
import { Checkbox } from '@/framework/controls/Checkbox';
import { Notice } from '@/framework/controls/Notice';
import { Select } from '@/framework/controls/Select';
import { VZButton } from '@/framework/controls/VZButton';
import { useI18n } from '@/framework/text/I18nProvider';
import { GRANT_ROLES } from '../grant/grantPayload';
import type { BotReviewState, GrantState } from '../pickerState';
import { BotChoices } from './BotChoices';
import './GrantArea.css';

/**
 * Needs a text for each value in GRANT_ROLES, from which the options are built.
 */
const ROLE_TEXTS = {
  reader: 'base.forwardModal.grant.roleReader',
  commenter: 'base.forwardModal.grant.roleCommenter',
  writer: 'base.forwardModal.grant.roleWriter',
} as const;

export function GrantArea({ grant }: { grant: GrantState }) {
  const { t } = useI18n();
  // A member count that is not known yet is treated as 0, which leaves its line out instead of
  // showing a wrong number.
  const { enabled, targetMemberCount: count = 0 } = grant;
  // Names the role select as well, which has no visible label of its own.
  const label = t('base.forwardModal.grant.enableLabel');

  // The state's own reason comes first, and the general text stands in when that is missing or
  // empty.
  if (!grant.canGrant) {
    return (
      <p className="vz-forward-grant vz-forward-grant--locked">
        <Lock size={16} aria-hidden />
        {grant.disabledReason || t('base.forwardModal.grant.disabledReason')}
      </p>
    );
  }
  return (
    <div className="vz-forward-grant">
      <div className="vz-forward-grant__switch">
        <Checkbox checked={enabled} onChange={grant.onEnabledChange}>
          {label}
        </Checkbox>
        <Select
          size="sm"
          aria-label={label}
          disabled={!enabled}
          options={GRANT_ROLES.map((value) => ({ value, label: t(ROLE_TEXTS[value]) }))}
          value={grant.role}
          onChange={grant.onRoleChange}
        />
      </div>
      {count > 0 && <p>{t('base.forwardModal.grant.targetMembers', { values: { count } })}</p>}
      {grant.bots && <BotReview review={grant.bots} />}
    </div>
  );
}

/**
 * The order of the checks matters: a failure is shown even if the review is not ready, as the user
 * would otherwise see it loading and find no way to retry.
 */
function BotReview({ review }: { review: BotReviewState }) {
  const { t } = useI18n();
  if (review.error) {
    const retry = (
      <VZButton size="sm" onClick={review.retry}>
        {t('base.forwardModal.grant.botRetry')}
      </VZButton>
    );
    return (
      <Notice tone="error" action={retry}>
        {t('base.forwardModal.grant.botError')}
      </Notice>
    );
  }
  if (!review.ready) return <p role="status">{t('base.forwardModal.grant.botLoading')}</p>;
  // Asked only after `ready`, since an empty list means that there are no bots only when the
  // review is complete.
  if (review.groups.length === 0) return null;

  // Shared by the summary and the button that unfolds the list, so both state the same numbers.
  const values = { people: review.peopleCount, bots: review.botCount };
  return (
    <Fold
      lead={<span role="status">{t('base.forwardModal.grant.botSummary', { values })}</span>}
      open={t('base.forwardModal.grant.botListExpand', { values })}
      close={t('base.forwardModal.grant.botListCollapse')}
    >
      {review.groups.map(({ uid, name, bots }) => (
        <Fold
          key={uid}
          open={t('base.forwardModal.grant.showBots', { values: { name, count: bots.length } })}
          close={t('base.forwardModal.grant.hideBots', { values: { name } })}
        >
          <BotChoices bots={bots} person={name} onToggle={review.toggleBot} />
        </Fold>
      ))}
    </Fold>
  );
}

/**
 * `lead` stays visible in both positions, while the children exist only when unfolded. Folding the
 * outer list therefore drops the inner folds, which start closed next time. Ticks survive, as they
 * belong to the review.
 */
function Fold({ lead, open, close, children }: { lead?: ReactNode; open: string; close: string; children: ReactNode }) {
  const [unfolded, setUnfolded] = useState(false);
  return (
    <div>
      <div className="vz-forward-grant__fold">
        {lead}
        <VZButton
          variant="ghost"
          size="sm"
          icon={unfolded ? <ChevronDown /> : <ChevronRight />}
          aria-expanded={unfolded}
          onClick={() => setUnfolded(!unfolded)}
        >
          {unfolded ? close : open}
        </VZButton>
      </div>
      {unfolded && children}
    </div>
  );
}
