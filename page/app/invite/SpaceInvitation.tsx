/*
 * Fills a JoinCard with the space's avatar, name, inviting text and member line, while the caller
 * supplies the actions through children and footer. It keeps no state and requests nothing.
 */
import type { ReactNode } from 'react';
import { useI18n } from '@/framework/text/I18nProvider';
import type { TextKey } from '@/framework/text/i18n';
import type { SpaceInviteInfo } from '@/im/spaces/spaceRecords';
import { SpaceAvatar } from '@/spaces/rows/SpaceAvatar';
import { JoinCard } from './JoinCard';

interface SpaceInvitationProps {
  info: SpaceInviteInfo;
  /** The member line of a space that has a limit. */
  limitText: TextKey;
  footer?: ReactNode;
  children: ReactNode;
}

/** The card that shows where an invite code leads. */
export function SpaceInvitation({ info, limitText, footer, children }: SpaceInvitationProps) {
  const { t } = useI18n();
  // Both member texts get the same values: a max_users above 0 picks limitText, while 0 means no
  // limit and picks the plain count.
  const values = { count: info.member_count, max: info.max_users };
  return (
    <JoinCard
      sign={<SpaceAvatar name={info.space_name} size="lg" />}
      title={info.space_name}
      description={
        <>
          {t('app.invite.inviteYouJoin')} {info.group_name && <strong>{info.group_name}</strong>}
          <span className="vz-join__note">
            {t(info.max_users > 0 ? limitText : 'app.invite.memberCount', { values })}
          </span>
        </>
      }
      footer={footer}
    >
      {children}
    </JoinCard>
  );
}
