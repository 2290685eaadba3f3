/*
 * Draws the messages that introduce or invite someone, and a remark for those that can't be read.
 * The card and the organization invitation share one layout, a card whose title opens details
 * through the base context with values from the content. The request to join a group is a system
 * line instead, and its button first asks the service for the address of a page and then opens
 * that outside.
 */
import { ZERuv } from '@/framework/app/ZERuv';
import { beginDeed } from '@/framework/controls/deed';
import { VZAvatar } from '@/framework/controls/VZAvatar';
import { isSafeUrl } from '@/framework/format/security';
import { openOutside } from '@/framework/navigation/openOutside';
import { apiPath } from '@/framework/rest/apiPath';
import { useI18n } from '@/framework/text/I18nProvider';
import { type NoticeContent, textOf } from '@/imClient/contents';
import { CardHead, CardOpener, MessageCard } from '../cards/MessageCard';
import { MessageTrail } from '../cards/MessageTrail';
import type { CellProps } from '../contracts';
import { MessageBase, MessageRemark } from '../frame/MessageBase';
import { SystemLine } from '../notices/SystemCell';
import { idOf, recordOf } from '../payload';
import type { Card } from './cardContent';
import type { JoinOrganizationContent } from './joinOrganizationContent';

export function CardCell({ message, context }: CellProps) {
  const { t } = useI18n();
  // The cast checks nothing: the cell relies on being given messages with this content.
  const { uid, name, vercode } = message.content as Card;
  // Names the card for screen readers, stands as its note, and replaces the title when both name
  // and uid are empty. Without a uid the opener is disabled, as there is nobody to look up.
  const kind = t('base.message.card.personalCard');
  return (
    <MessageBase message={message} context={context} hiddeBubble>
      <MessageCard aria-label={kind}>
        <CardHead
          icon={<VZAvatar src={ZERuv.shared.avatarUser(uid)} />}
          title={
            <CardOpener
              disabled={!uid}
              onClick={() => ZERuv.shared.baseContext?.showUserInfo(uid, context.channel(), vercode)}
            >
              {name || uid || kind}
            </CardOpener>
          }
          note={kind}
        >
          <MessageTrail message={message} />
        </CardHead>
      </MessageCard>
    </MessageBase>
  );
}

export function JoinOrganizationCell({ message, context }: CellProps) {
  const { t } = useI18n();
  // With an empty `org_id` the avatar gets that empty value as its source, and no address is
  // built.
  const { code, inviter, inviter_name, org_id, org_name } = message.content as JoinOrganizationContent;
  const deed = t('base.message.joinOrganization.join');
  return (
    <MessageBase message={message} context={context} hiddeBubble>
      <MessageCard aria-label={deed}>
        <CardHead
          icon={<VZAvatar src={org_id && ZERuv.shared.avatarOrg(org_id)} />}
          title={
            <CardOpener
              className="vz-card__opener--sentence"
              onClick={() => ZERuv.shared.baseContext?.showJoinOrgInfo(org_id, inviter, code)}
            >
              {t('base.message.joinOrganization.inviteText', { values: { inviter: inviter_name, orgName: org_name } })}
            </CardOpener>
          }
          note={deed}
        >
          <MessageTrail message={message} />
        </CardHead>
      </MessageCard>
    </MessageBase>
  );
}

/** A message with end-to-end encryption, for which this client has no key. */
export function SignalMessageCell({ message, context }: CellProps) {
  // Nothing is read from the content; the same remark stands for each such message.
  const { t } = useI18n();
  return (
    <MessageBase message={message} context={context}>
      <MessageRemark>{t('base.message.signal.unavailable')}</MessageRemark>
    </MessageBase>
  );
}

/** A request to join the group. It is decided on a page of the service. */
export function ApproveGroupMemberCell({ message }: CellProps) {
  const { t } = useI18n();
  // `contentObj` may be absent, hence the optional access to the invitation number below.
  const { displayText, contentObj } = message.content as NoticeContent;

  async function findPage() {
    const answer = await ZERuv.apiClient.get(apiPath`groups/${message.channel.channelID}/member/h5confirm`, {
      param: { invite_no: idOf(contentObj?.invite_no) },
    });
    const url = textOf(recordOf(answer).url);
    // Throwing makes a refused address end like a failed request: no address is returned, and the
    // caller deals with the error.
    if (!isSafeUrl(url)) throw new Error();
    return url;
  }

  // Catches what goes wrong on the way to the page, so the click handler can drop the promise with
  // `void`.
  async function review() {
    const complain = beginDeed('base.threadPanel.openFailedRetry');
    try {
      // `findPage` is handed over uncalled, so `openOutside` determines when the request starts. A
      // falsy answer is reported without a cause, an exception with it.
      if (!(await openOutside(findPage))) complain();
    } catch (failure) {
      complain(failure);
    }
  }

  return (
    <SystemLine>
      {displayText}
      <button type="button" className="vz-link" onClick={() => void review()}>
        {t('base.message.approveGroupMember.review')}
      </button>
    </SystemLine>
  );
}
