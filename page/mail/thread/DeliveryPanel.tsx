/*
 * Shows the delivery state of a sent mail: a headline with counts, a way to ask again, and one row
 * for each recipient. Two sources feed it: the summary that came with the mail, and the poll,
 * whose answer wins as soon as there is one. The poll changes its own fields and then notifies,
 * and the panel draws itself anew from them. Starting and stopping the poll's following of a mail
 * is left to the poll's owner; the panel only calls `restart`.
 */
import { VZButton } from '@/framework/controls/VZButton';
import { useI18n } from '@/framework/text/I18nProvider';
import { useListener } from '@/framework/viewModel/useViewModel';
import { DeliveryIcon } from '../DeliveryIcon';
import { getErrorMessage } from '../gateway/failures';
import type { DeliveryRecipient, DeliverySummary } from '../gateway/records';
import type { DeliveryPoll } from './DeliveryPoll';

/**
 * Each code here needs a text under `delivery.reason.` in the translations. `as const` keeps them
 * as literal types, so that the key built from one can be checked. `delivery_failed` doubles as
 * the fallback for other codes and has to stay in the list of texts.
 */
const KNOWN_DELIVERY_REASONS = [
  'recipient_server_rejected',
  'delivery_timed_out',
  'recipient_suppressed',
  'delivery_failed',
] as const;

/** How a sent mail has fared with its recipients. */
export function DeliveryPanel({ poll, delivery }: { poll: DeliveryPoll; delivery: DeliverySummary }) {
  const { t } = useI18n();
  // The poll is one lasting object that is changed in place, so React sees no new prop when an
  // answer comes. Without this subscription the panel would keep its first state until the parent
  // happened to render.
  useListener(poll);
  // All three values come from the same source, so the counts fit the status. Taking them one by
  // one could pair a fresh "delivered" with the older count from the mail.
  const { status, delivered, total } = poll.delivery ?? delivery;
  // Recipients are read from the poll's answer alone. Until the first one arrives the list is
  // empty and the headline stands by itself.
  const recipients = poll.delivery?.recipients ?? [];
  // A failure offers the button at once, even if the poll has planned another try; `restart`
  // clears that timer and begins again with the first wait. Without a failure, the button appears
  // only when the waits are used up and the mail is still `sending`. A settled status needs no
  // more asking. `restart` is an arrow function field, so it can be handed to the button without
  // binding.
  const canRestart = poll.failure || (poll.exhausted && status === 'sending');
  return (
    <section className="vz-mail-delivery" aria-label={t('mail.records.delivery')}>
      <div className="vz-mail-delivery__head">
        <DeliveryIcon status={status} />
        <b>{t(`mail.delivery.status.${status}`)}</b>{' '}
        <span>{t(`mail.delivery.summary.${status}`, { values: { delivered, total } })}</span>
        {canRestart && (
          <VZButton size="sm" onClick={poll.restart}>
            {t('mail.actions.refresh')}
          </VZButton>
        )}
      </div>
      {poll.failure && (
        <p className="vz-mail-delivery__failure" role="alert">
          {getErrorMessage(poll.failure.error, t('mail.delivery.error'))}
        </p>
      )}
      {recipients.length > 0 && (
        <ul>
          {recipients.map((recipient) => (
            <Recipient key={recipient.address} {...recipient} />
          ))}
        </ul>
      )}
      <p className="vz-mail-delivery__note">{t('mail.delivery.acceptedNote')}</p>
    </section>
  );
}

/**
 * One row of the recipient list. The status text is there in each state, the reason only for
 * `not_delivered`, and the technical detail stays folded away until the reader opens it.
 */
function Recipient({ address, status, reasonCode, technicalDetail }: DeliveryRecipient) {
  const { t } = useI18n();
  // The code comes from the server as data, while the translation key has to be one that exists.
  // `find` returns the matching literal or undefined: `delivery_timed_out` keeps its own text,
  // whereas an unlisted or missing code falls back to `delivery_failed`. The value is worked out
  // for delivered recipients too, but isn't shown for them.
  const reason = KNOWN_DELIVERY_REASONS.find((known) => known === reasonCode) ?? 'delivery_failed';
  return (
    <li className="vz-mail-delivery__recipient">
      <DeliveryIcon status={status} />
      <span className="vz-mail-delivery__address">{address}</span>{' '}
      <span>
        {t(`mail.delivery.recipient.${status}`)}
        {status === 'not_delivered' && ` · ${t(`mail.delivery.reason.${reason}`)}`}
      </span>
      {technicalDetail && (
        <details>
          <summary>{t('mail.delivery.technicalDetails')}</summary>
          <code>{technicalDetail}</code>
        </details>
      )}
    </li>
  );
}
