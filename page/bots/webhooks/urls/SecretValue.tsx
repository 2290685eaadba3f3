/*
 * Shows a secret value and offers a button that copies it. Both work from one Secrets record: the
 * text follows its revealed flag, while the button copies the value it was given whatever is on
 * screen.
 */
import { Check, Copy } from 'lucide-react';
import { IconButton } from '@/framework/controls/IconButton';
import { VZButton } from '@/framework/controls/VZButton';
import { useI18n } from '@/framework/text/I18nProvider';
import type { Secrets } from './useSecrets';

export function SecretValue({ secrets, value }: { secrets: Secrets; value: string }) {
  // The tooltip is left out while masked, since it would put the real value into the document.
  return (
    <code className="vz-push-urls__value" title={secrets.revealed ? value : undefined}>
      {secrets.shown(value)}
    </code>
  );
}

interface CopyButtonProps {
  secrets: Secrets;
  /** The controls of one key show the check mark together. */
  copyKey: string;
  value: string;
  /** Without it the button shows only its icon. */
  label?: string;
}

export function CopyButton({ secrets, copyKey, value, label }: CopyButtonProps) {
  const { t } = useI18n();
  // Compares keys, not values, so two buttons for the same address can be marked separately.
  const copied = secrets.copiedKey === copyKey;
  const button = { icon: copied ? <Check /> : <Copy />, onClick: () => void secrets.copy(copyKey, value) };
  if (!label) return <IconButton label={t('base.channelWebhook.url.copy')} {...button} />;
  return <VZButton {...button}>{copied ? t('base.channelWebhook.toast.copied') : label}</VZButton>;
}
