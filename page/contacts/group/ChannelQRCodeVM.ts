/*
 * Fetches the invitation of one channel and copies its link to the clipboard. Mounting starts a
 * load, whose answer ends up either in the reply or in the failure, and listeners are told before
 * and after. Answers pass through a LatestAnswer, which unmounting drops.
 */
import { Zoz } from '@/framework/analytics/zoz';
import { ZERuv } from '@/framework/app/ZERuv';
import { copyToClipboard } from '@/framework/clipboard/copyToClipboard';
import { beginDeed } from '@/framework/controls/deed';
import { toast } from '@/framework/controls/toast';
import type { ChannelQrcodeResp } from '@/framework/registry/contacts';
import { LatestAnswer } from '@/framework/requests/latestAnswer';
import { extractErrorMsg } from '@/framework/rest/normalizeApiError';
import { t } from '@/framework/text/i18n';
import { ProviderListener } from '@/framework/viewModel/providerListener';
import type { Channel } from '@/imClient/records';
import { trackedChannel } from '../operations/settingOperations';

/** An invitation to a group. Every opening asks for a fresh one. */
export class ChannelQRCodeVM extends ProviderListener {
  /**
   * A reload leaves the earlier reply in place until a new one replaces it.
   */
  qrcodeResp?: ChannelQrcodeResp;
  loadFailure?: string;

  readonly #channel: Channel;
  readonly #latest = new LatestAnswer();

  constructor(channel: Channel) {
    super();
    this.#channel = channel;
  }

  override didMount(): void {
    void this.load();
  }

  override didUnMount(): void {
    this.#latest.drop();
  }

  /**
   * An invitation that is already shown stays as it is; a renewal is used only to try again after
   * a failure.
   */
  override renew(): void {
    if (this.loadFailure !== undefined) void this.load();
  }

  readonly load = async (): Promise<void> => {
    // Cleared and announced before the request, so that the failure page goes away as soon as a
    // retry starts.
    this.loadFailure = undefined;
    this.notifyListener();
    await this.#latest.run(
      () => ZERuv.dataSource.channelDataSource.qrcode(this.#channel),
      (reply) => {
        this.qrcodeResp = reply;
      },
      (failure) => {
        this.loadFailure = extractErrorMsg(failure);
      },
    );
    this.notifyListener();
  };

  readonly copyInviteLink = async (): Promise<void> => {
    const complain = beginDeed('base.channelQRCode.copyFailed');
    // With `||` an empty invite_url falls through to the text of the QR code as well, which a `??`
    // would not do.
    const link = this.qrcodeResp?.invite_url || this.qrcodeResp?.qrcode;
    // A missing link and a refused clipboard end in the same complaint, and the copy is tracked
    // only once it has succeeded.
    if (link && (await copyToClipboard(link))) {
      Zoz.shared.track('group_qrcode_invite_link_copied', trackedChannel(this.#channel));
      toast.success(t('base.channelQRCode.copySuccess'));
    } else {
      complain();
    }
  };
}
