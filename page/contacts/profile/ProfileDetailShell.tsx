// The frame that the cards of people, bots and groups share.
import { X } from 'lucide-react';
import { type ReactNode, useContext } from 'react';
import { IconButton } from '@/framework/controls/IconButton';
import { Spinner } from '@/framework/controls/Spinner';
import { PlaceContext } from '@/framework/leaving/useUnfinishedWork';
import { useI18n } from '@/framework/text/I18nProvider';
import './ProfileDetailShell.css';

export const PROFILE_AVATAR_SIZE = 64;

interface ShellProps {
  /** Shows `loadingNode`, a spinner by default, in place of body and footer. */
  loading?: boolean;
  loadingNode?: ReactNode;
  /** Stays in view while the body scrolls. */
  footer?: ReactNode;
  /** Without it there is no close button. */
  onClose?: () => void;
  children?: ReactNode;
}

/** For a dialog whose body has no padding. */
export function ProfileDetailShell(props: ShellProps) {
  const { t } = useI18n();
  const { onClose } = props;
  const place = useContext(PlaceContext);
  return (
    <div className="vz-profile">
      {onClose && (
        <IconButton
          className="vz-profile__close"
          tooltip={false}
          icon={<X />}
          label={t('base.common.close')}
          onClick={() => place.leave(onClose)}
        />
      )}
      {props.loading ? (
        <div className="vz-profile__loading">
          {props.loadingNode ?? <Spinner size="lg" label={t('contacts.list.loading')} />}
        </div>
      ) : (
        <>
          <div className="vz-profile__content">{props.children}</div>
          {props.footer}
        </>
      )}
    </div>
  );
}

interface HeaderProps {
  avatar: ReactNode;
  title: ReactNode;
  badges?: ReactNode;
  subtitle?: ReactNode;
  /** Those without a value are left out. */
  metaItems?: readonly { label: ReactNode; value: ReactNode }[];
  status?: ReactNode;
}

export function ProfileDetailHeader({ avatar, title, badges, subtitle, metaItems = [], status }: HeaderProps) {
  const facts = metaItems.map((item, key) => ({ ...item, key })).filter(({ value }) => value != null && value !== '');
  return (
    <div className="vz-profile-header">
      <div className="vz-profile-header__avatar">{avatar}</div>
      <div className="vz-profile-header__heading">
        <div className="vz-profile-header__title">
          <h2>{title}</h2>
          {badges}
        </div>
        {subtitle && <p className="vz-profile-header__subtitle">{subtitle}</p>}
        {facts.length > 0 && (
          <dl className="vz-profile-header__facts">
            {facts.map(({ key, label, value }) => (
              <div key={key}>
                <dt>{label}</dt> <dd>{value}</dd>
              </div>
            ))}
          </dl>
        )}
        {status}
      </div>
    </div>
  );
}

interface FooterProps {
  action?: ReactNode;
  /** Says why there is nothing to do, and wins over the action. */
  hint?: ReactNode;
}

export function ProfileDetailFooter({ action, hint }: FooterProps) {
  if (!action && !hint) return null;
  return (
    <div className="vz-profile-footer">
      {hint ? (
        <p className="vz-profile-footer__hint">{hint}</p>
      ) : (
        <div className="vz-profile-footer__action">{action}</div>
      )}
    </div>
  );
}
