/*
 * Draws a group's QR code card and, where the group lets members invite by link, a button that
 * copies the link. The invitation comes from a ChannelQRCodeVM, while the title and the invite
 * setting come from the channel's information, so the two can arrive in either order. A failed
 * load replaces the card with a page that offers another try.
 */
import { Link } from 'lucide-react';
import { VZAvatar } from '@/framework/controls/VZAvatar';
import { VZButton } from '@/framework/controls/VZButton';
import { useI18n } from '@/framework/text/I18nProvider';
import { useViewModel } from '@/framework/viewModel/useViewModel';
import { useChannelInfo } from '@/im/channels/useChannelInfo';
import type { Channel } from '@/imClient/records';
import { PageFailure } from '../channelSettings/PageFailure';
import { QRCodeCard } from '../profile/QRCodeCard';
import { ChannelQRCodeVM } from './ChannelQRCodeVM';
import './ChannelQRCode.css';

/** The code and the link by which members invite others. */
export function ChannelQRCode({ channel }: { channel: Channel }) {
  const { t } = useI18n();
  // The two functions can be taken off the instance because the view model defines them as arrow
  // functions, which keep their `this`.
  const { qrcodeResp: reply, loadFailure, load, copyInviteLink } = useViewModel(() => new ChannelQRCodeVM(channel));
  const { info } = useChannelInfo(channel);
  // Compared with undefined, so that a failure with an empty reason still counts as one.
  if (loadFailure !== undefined) return <PageFailure reason={loadFailure} onRetry={load} />;

  // One flag decides two things: with 1 the code is covered by the mask and the copy button is
  // left out, with another value or no information yet it is the other way round.
  const isInviteOnly = info?.orgData.invite === 1;
  const mask = (
    <div className="vz-channel-qrcode__mask">
      <b>{t('base.channelQRCode.verificationEnabled')}</b>
      <p>{t('base.channelQRCode.inviteOnly')}</p>
    </div>
  );
  // Until the reply comes, the card stands without a code, a cover or an expiry hint, and there is
  // no button.
  return (
    <div className="vz-channel-qrcode">
      <QRCodeCard
        avatar={<VZAvatar channel={channel} />}
        name={info?.title}
        label={t('base.module.channelSettings.groupQrCode')}
        text={reply?.qrcode}
        cover={reply && isInviteOnly && mask}
        tip={reply && t('base.channelQRCode.expireHint', { values: { expire: reply.expire } })}
      />
      {reply && !isInviteOnly && (
        <VZButton variant="primary" icon={<Link />} onClick={copyInviteLink}>
          {t('base.channelQRCode.copyInviteLink')}
        </VZButton>
      )}
    </div>
  );
}
