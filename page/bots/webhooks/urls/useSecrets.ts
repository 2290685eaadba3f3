import { useEffect, useState } from 'react';
import { copyToClipboard } from '@/framework/clipboard/copyToClipboard';
import { toast } from '@/framework/controls/toast';
import { t } from '@/framework/text/i18n';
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
      if (!(await copyToClipboard(value))) return void toast.error(t('base.channelWebhook.toast.copyFailed'));
      toast.success(t('base.channelWebhook.toast.copied'));
      setCopied({ key });
    },
  };
}
