/*
 * Finds a service token in a text and warns of one by a toast, whose action sends the value on
 * over the bus.
 */
import { bus } from '@/framework/app/bus';
import { type ToastHandle, toast } from '@/framework/controls/toast';
import { t } from '@/framework/text/i18n';

declare module '@/framework/app/bus' {
  interface BusEvents {
    'vz:open-secrets': { create: boolean; name?: string; value?: string };
  }
}

/** How the tokens of common services begin. */
const GUARDED_PREFIXES = ['sk', 'pk', 'rk'];
/**
 * The lookbehind rejects a prefix within a longer word, as in `task-abcdefghijkl`. At least twelve
 * characters must follow the hyphen, so `sk-abcdefghijk`, with eleven, is no match.
 */
const SECRET = new RegExp(`(?<![\\w-])(?:${GUARDED_PREFIXES.join('|')})-[\\w-]{12,}`);

export function detectPastedSecret(text: string): string | undefined {
  return SECRET.exec(text)?.[0];
}

let notice: ToastHandle | undefined;

export function notifySecretPaste(value: string): void {
  // Whoever finds nothing in the field pastes again.
  notice?.close();
  notice = toast.warning(t('base.secrets.pasteGuard.title'), {
    description: t('base.secrets.pasteGuard.content'),
    action: {
      label: t('base.secrets.pasteGuard.action'),
      onClick: () => bus.emit('vz:open-secrets', { create: true, value }),
    },
  });
}
