/*
 * Asks for the reason of a rejection or a delisting in a dialog and hands it, trimmed, to the
 * caller. The caller's answer decides what follows: a text is shown as the error and leaves the
 * dialog open for another try, and undefined means success. The typed reason is held by
 * useKeptText, through which both confirming and cancelling pass. While the caller works, the
 * field and the cancel button are disabled.
 */
import { TriangleAlert } from 'lucide-react';
import { useState } from 'react';
import { Notice } from '@/framework/controls/Notice';
import { VZModal } from '@/framework/controls/VZModal';
import { VZTextArea } from '@/framework/controls/VZTextArea';
import { useKeptText } from '@/framework/leaving/kept/useKeptText';
import { useI18n } from '@/framework/text/I18nProvider';
import './review.css';

/**
 * Enforced by the text area alone; confirm doesn't check the length again.
 */
const MAX_REASON_LENGTH = 1000;

interface ReasonModalProps {
  /** A rejection needs a reason, a delisting can do without. */
  deed: 'reject' | 'delist';
  /**
   * Appears in the heading and is part of the key under which the typed reason is kept.
   */
  pluginName: string;
  /** Answers why it failed. That shows in the dialog, which stays open until the caller closes it. */
  onConfirm(reason: string): Promise<string | undefined>;
  onClose(): void;
}

/** Asks why a plugin is turned down or taken off the market. Mount it for one question. */
export function ReasonModal({ deed, pluginName, onConfirm, onClose }: ReasonModalProps) {
  const { t } = useI18n();
  const [isBusy, setBusy] = useState(false);
  // The key holds the deed as well, such as "reject:Notes" or "delist:Notes", so a reason begun
  // for one deed doesn't turn up in the other.
  const [reason, setReason, leave, untilSaved] = useKeptText(`${deed}:${pluginName}`, '');
  const [error, setError] = useState('');
  // Both sets are translated on each render, and the deed then picks one.
  const texts = {
    reject: {
      title: t('skillMarket.review.rejectModalTitle'),
      heading: t('skillMarket.review.rejectModalHeadingNamed', { values: { name: pluginName } }),
      hint: t('skillMarket.review.rejectModalHint'),
      label: t('skillMarket.review.reasonFieldLabel'),
      placeholder: t('skillMarket.review.rejectReasonPlaceholder'),
      confirm: t('skillMarket.review.rejectConfirm'),
    },
    delist: {
      title: t('skillMarket.review.delistModalTitle'),
      heading: t('skillMarket.review.delistModalHeadingNamed', { values: { name: pluginName } }),
      hint: t('skillMarket.review.delistModalHint'),
      label: t('skillMarket.review.delistReasonLabel'),
      placeholder: t('skillMarket.review.delistReasonPlaceholder'),
      confirm: t('skillMarket.plugin.actionDelist'),
    },
  }[deed];

  async function confirm() {
    // Trimmed before the check, so a reason of spaces alone counts as none.
    const text = reason.trim();
    // Stops before anything is sent. A delisting passes with an empty text.
    if (deed === 'reject' && !text) {
      setError(t('skillMarket.review.rejectReasonRequired'));
      return;
    }
    setBusy(true);
    setError('');
    // The callback answers whether the reason has reached its goal, so a failure is reported as
    // false and not thrown.
    await untilSaved(async () => {
      const failure = await onConfirm(text);
      // Compared with undefined and not by truthiness, because undefined alone stands for success.
      if (failure !== undefined) setError(failure);
      return failure === undefined;
    });
    setBusy(false);
  }

  return (
    <VZModal
      visible
      width={460}
      title={texts.title}
      onCancel={() => isBusy || leave(onClose)}
      footerConfig={{
        onOk: () => void confirm(),
        okText: texts.confirm,
        cancelText: t('skillMarket.common.cancel'),
        isOkLoading: isBusy,
        isCancelDisabled: isBusy,
        isDanger: true,
      }}
    >
      <div className="vz-review-reason">
        <h3>
          <TriangleAlert size={16} aria-hidden />
          {texts.heading}
        </h3>
        <p>{texts.hint}</p>
        <VZTextArea
          autoFocus
          aria-label={texts.label}
          placeholder={texts.placeholder}
          minRows={deed === 'reject' ? 4 : 3}
          maxLength={MAX_REASON_LENGTH}
          disabled={isBusy}
          value={reason}
          onChange={(text) => {
            setReason(text);
            // The error belongs to the text that was sent or refused, so it goes with the first
            // change.
            setError('');
          }}
        />
        {error && <Notice tone="error">{error}</Notice>}
      </div>
    </VZModal>
  );
}
