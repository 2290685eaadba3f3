/*
 * Recognizes a submit action that denies access to a document, and asks the user why.
 * `CardSubmitVM` first passes the action's data to `deniedRequestOf`, then awaits the dialog with
 * the request found. The dialog's body reports its text through a callback into a variable of the
 * promise, which OK reads and Cancel ignores. The promise therefore settles with a reason that
 * isn't empty, or with null.
 */
import { useEffect, useEffectEvent, useRef } from 'react';
import { beginDeed } from '@/framework/controls/deed';
import { Field } from '@/framework/controls/Field';
import { VZTextArea } from '@/framework/controls/VZTextArea';
import { vzConfirm } from '@/framework/controls/vzConfirm';
import { useKeptText } from '@/framework/leaving/kept/useKeptText';
import { useI18n } from '@/framework/text/I18nProvider';
import { t } from '@/framework/text/i18n';
import { optionalTextOf, recordOf } from '@/messages/payload';

const DOCS_APPROVAL_OWNER = 'docs';
const DOCS_APPROVAL_ACTION_TYPE = 'access_request.decision';
/**
 * Feeds both the field's limit and the hint below it, so the two agree.
 */
const MAX_REASON = 200;

/** The input of a card that carries the reason. The card hides it, and the dialog fills it. */
export const DOCS_DENY_REASON_INPUT_ID = 'deny_reason';

/**
 * Its JSON is the key for reasons in `CardSubmitVM` and for the kept text here. Two denials that
 * agree in these three values share a reason, and a new member would separate them.
 */
export interface DeniedRequest {
  docTitle?: string;
  actorName?: string;
  requestNo?: string;
}

/** The request for a document that a submit action denies, if its `data` says that it does. */
export function deniedRequestOf(data: unknown): DeniedRequest | undefined {
  // All three markers must match exactly; a decision of "approve", for instance, gives undefined
  // and is sent without a question.
  const { owner, action_type, decision, doc_title, actor, request_id } = recordOf(data);
  if (owner !== DOCS_APPROVAL_OWNER || action_type !== DOCS_APPROVAL_ACTION_TYPE || decision !== 'deny') return;
  return {
    docTitle: optionalTextOf(doc_title),
    actorName: optionalTextOf(actor),
    requestNo: optionalTextOf(request_id),
  };
}

/** Answers the trimmed reason, or null when the user thinks better of it. `given` is one that hasn't got through. */
export function openDocsDenyReasonDialog(request: DeniedRequest, given = ''): Promise<string | null> {
  return new Promise((resolve) => {
    // Starts with the earlier reason and then follows the field, as OK gets no text handed to it.
    let reason = given;
    const note = (text: string) => {
      // A reason of blanks alone becomes empty here, and OK then refuses it.
      reason = text.trim();
    };
    vzConfirm({
      title: t('base.message.interactiveCard.denyDialog.title'),
      content: <DenyReasonBody request={request} given={given} onChange={note} />,
      okText: t('base.message.interactiveCard.denyDialog.confirm'),
      cancelText: t('base.message.interactiveCard.denyDialog.cancel'),
      okType: 'danger',
      maskClosable: false,
      // Null makes `submit` stop without sending and without replacing a reason stored before.
      onCancel: () => resolve(null),
      onOk() {
        const complain = beginDeed('base.message.interactiveCard.denyDialog.reasonRequired');
        if (reason) return resolve(reason);
        complain(undefined, { tone: 'warning' });
        // Only the promise given to the dialog is rejected. The outer one stays pending, so
        // `submit` keeps waiting for a later OK or Cancel.
        return Promise.reject(new Error('deny reason required'));
      },
    });
  });
}

interface DenyReasonBodyProps {
  request: DeniedRequest;
  given: string;
  onChange(reason: string): void;
}

function DenyReasonBody({ request, given, onChange }: DenyReasonBodyProps) {
  const { t } = useI18n();
  const { requestNo, actorName: actor, docTitle: title } = request;
  const field = useRef<HTMLTextAreaElement>(null);
  // Keyed by the request, so that a text kept for one denial doesn't turn up in another.
  const [text, setText] = useKeptText(`deny:${JSON.stringify(request)}`, given);
  const tell = useEffectEvent(onChange);
  // Runs on mount too: if the kept text differs from `given`, OK must know it even when the user
  // types nothing. The effect event leaves `text` as the sole dependency, though the caller may
  // pass a new callback.
  useEffect(() => tell(text), [text]);
  // Later than the dialog, which gives the focus to its Cancel.
  useEffect(() => field.current?.focus(), []);

  return (
    <div className="vz-deny-reason">
      {requestNo && (
        <p className="vz-deny-reason__number">
          {t('base.message.interactiveCard.denyDialog.requestNo', { values: { no: requestNo } })}
        </p>
      )}
      <p className="vz-modal-confirm__text">
        {actor && title
          ? t('base.message.interactiveCard.denyDialog.descWithContext', { values: { actor, title } })
          : t('base.message.interactiveCard.denyDialog.desc')}
      </p>
      <Field
        label={t('base.message.interactiveCard.denyDialog.reasonLabel')}
        aside={t('base.message.interactiveCard.denyDialog.required')}
        hint={t('base.message.interactiveCard.denyDialog.counter', { values: { max: MAX_REASON } })}
      >
        <VZTextArea
          ref={field}
          required
          minRows={3}
          maxRows={6}
          maxLength={MAX_REASON}
          placeholder={t('base.message.interactiveCard.denyDialog.placeholder')}
          value={text}
          onChange={setText}
        />
      </Field>
    </div>
  );
}
