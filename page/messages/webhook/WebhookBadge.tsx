/*
 * Draws a tag with a translated label, and combines the caller's class name with the badge's own
 * fixed one.
 */
import { classNames } from '@/framework/controls/classNames';
import { Tag } from '@/framework/controls/Tag';
import { useI18n } from '@/framework/text/I18nProvider';

/** Marks an incoming webhook behind its name. */
export function WebhookBadge({ className }: { className?: string }) {
  const { t } = useI18n();
  return <Tag className={classNames('vz-webhook-badge', className)}>{t('base.message.webhookBadge')}</Tag>;
}
