import { useEffect, useState } from 'react';
import { copyWithToast } from '@/framework/clipboard/copyWithToast';
import { hideToken, maskSecret } from './pushUrls';

const COPIED_MARK_MS = 1500;

export type Secrets = ReturnType<typeof useSecrets>;

/** How one dialog shows and copies its secrets. What is masked isn't in the document at all; a copy is always real. */
export function useSecrets(token: string | undefined) {
  const [revealed, setRevealed] = useState(false);
  // A new record for every copy, which starts the timer again.
  const [copied, setCopied] = useState<{ key: string }>();

  useEffect(() => {
    if (!copied) return;
    const timer = setTimeout(() => setCopied(undefined), COPIED_MARK_MS);
    return () => clearTimeout(timer);
  }, [copied]);

  return {
    token,
    revealed,
    toggleRevealed: () => setRevealed(!revealed),
    shown: (value: string) => (revealed ? value : maskSecret(value, token)),
    /** For the service's own explanations. */
    shownText: (text: string) => (revealed ? text : hideToken(text, token)),
    copiedKey: copied?.key,
    async copy(key: string, value: string) {
      const texts = ['base.channelWebhook.toast.copied', 'base.channelWebhook.toast.copyFailed'] as const;
      if (await copyWithToast(value, ...texts)) setCopied({ key });
    },
  };
}
