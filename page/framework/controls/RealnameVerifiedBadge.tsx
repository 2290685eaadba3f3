import { BadgeCheck } from 'lucide-react';
import { useI18n } from '../text/I18nProvider';
import { classNames } from './classNames';
import { Tag } from './Tag';

/** Stands behind the name of a person whose real name is verified; in rows and messages as the icon alone. */
export function RealnameVerifiedBadge({
  variant = 'full',
  className,
}: {
  variant?: 'full' | 'icon';
  className?: string;
}) {
  const { t } = useI18n();
  const title = t('base.realnameVerified.title');
  if (variant === 'icon') {
    return (
      <span role="img" aria-label={title} title={title} className={classNames('vz-realname-badge', className)}>
        <BadgeCheck size={16} />
      </span>
    );
  }
  return (
    <Tag tone="info" title={title} className={className}>
      <BadgeCheck size={12} />
      {t('base.realnameVerified.label')}
    </Tag>
  );
}
