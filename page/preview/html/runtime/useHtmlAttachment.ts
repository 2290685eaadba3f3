import { useEffect, useMemo, useRef, useState, useSyncExternalStore } from 'react';
import type { Complain } from '@/framework/controls/deed';
import { useOutcome } from '@/framework/requests/useOutcome';
import type { Bytes } from '@/framework/rest/readBounded';
import { FILE_SIZE_THRESHOLD } from '../../sizeRules';
import type { FileContent } from '../../useFileContent';
import { openHtmlPreviewTab } from '../standalone/descriptor';
import { type Attachment, attachmentErrorMessage, attachmentKey, hasCode, isBrowserHtmlAttachment } from './attachment';
import { downloadHtmlAttachment } from './downloadAttachment';
import { fetchHtmlAttachment } from './fetchAttachment';
import { currentAttachmentSession, subscribeAttachmentSession } from './session';
import { underSession } from './sessionGuard';

function sessionKey(): string {
  const { uid, sessionId, spaceId } = currentAttachmentSession() ?? {};
  return [uid, sessionId, spaceId].join(':');
}

/** The guarded counterpart of `useFileContent`. What one login has fetched is gone for the next. */
export function useHtmlAttachmentContent(attachment: Attachment, enabled = true): FileContent & { expired: boolean } {
  const key = `${useSyncExternalStore(subscribeAttachmentSession, sessionKey)}:${attachmentKey(attachment)}`;
  // biome-ignore lint/correctness/useExhaustiveDependencies: the key stands for the attachment and the session
  const load = useMemo(
    () => (caller: AbortSignal) =>
      underSession(caller, (session, signal) => fetchHtmlAttachment(attachment, session, signal)),
    [key],
  );
  const { value: bytes, failure, loading, reload } = useOutcome(enabled ? load : undefined);
  const tooLarge = hasCode(failure, 'tooLarge');
  return {
    bytes,
    size: bytes?.length ?? Math.max(attachment.size ?? 0, tooLarge ? FILE_SIZE_THRESHOLD.CONTENT + 1 : 0),
    tooLarge,
    expired: hasCode(failure, 'expired'),
    loading,
    error: failure ? attachmentErrorMessage(failure) : undefined,
    reload,
  };
}

/**
 * Where they aren't `enabled` a caller takes its plain way, though `download` works all the same. A download ends with
 * its view or its attachment. With `begin` a failure is also told by a toast.
 */
export function useHtmlAttachmentActions(attachment: Attachment | undefined, bytes?: Bytes, begin?: () => Complain) {
  const running = useRef<AbortController>(undefined);
  const [pending, setPending] = useState(false);
  const [error, setError] = useState<string>();
  const key = attachment && attachmentKey(attachment);

  // biome-ignore lint/correctness/useExhaustiveDependencies: the key stands for the attachment
  useEffect(() => () => running.current?.abort(), [key]);

  function report(failure: unknown, complain?: Complain) {
    setError(attachmentErrorMessage(failure));
    complain?.(attachmentErrorMessage(failure));
  }

  async function download() {
    if (!attachment || running.current) return;
    running.current = new AbortController();
    const { signal } = running.current;
    setPending(true);
    setError(undefined);
    const complain = begin?.();
    await downloadHtmlAttachment(attachment, signal, bytes).catch(
      (failure) => signal.aborted || report(failure, complain),
    );
    running.current = undefined;
    setPending(false);
  }

  function open() {
    const complain = begin?.();
    try {
      if (attachment) openHtmlPreviewTab(attachment);
    } catch (failure) {
      report(failure, complain);
    }
  }

  return { enabled: !!attachment && isBrowserHtmlAttachment(attachment), pending, error, download, open };
}
