/*
 * Shows the signed-in user's picture, name and QR code on a `QRCodeCard`. `useOwnQrText` requests
 * the code's text after mounting and returns `undefined` until it arrives, which the card shows as
 * a spinner.
 */
import { useEffect, useState } from 'react';
import { ZERuv } from '@/framework/app/ZERuv';
import { beginDeed } from '@/framework/controls/deed';
import { VZAvatar } from '@/framework/controls/VZAvatar';
import { loadUntilDone } from '@/framework/im/loadUntilDone';
import { useI18n } from '@/framework/text/I18nProvider';
import { QRCodeCard } from './QRCodeCard';

/** The code that others scan to add the user as a friend. It brings the QR library along. */
export function QRCodeMy() {
  const { t } = useI18n();
  const qrcode = useOwnQrText();
  const { loginInfo, config } = ZERuv;
  return (
    <QRCodeCard
      avatar={<VZAvatar src={ZERuv.shared.avatarUser(loginInfo.uid)} />}
      name={loginInfo.selfDisplayName()}
      label={t('base.qrCodeMy.title')}
      text={qrcode}
      tip={t('base.qrCodeMy.scanToAdd', { values: { appName: config.appName } })}
    />
  );
}

function useOwnQrText(): string | undefined {
  const [text, setText] = useState<string>();
  useEffect(() => {
    // Belongs to this one run of the effect. After unmounting, a late answer sets no state, a late
    // failure raises no message, and `loadUntilDone` can see that nobody waits any more.
    let isShown = true;
    async function load() {
      const complain = beginDeed('base.groupManagement.loadFailed');
      try {
        const { data } = await ZERuv.dataSource.commonDataSource.qrcodeMy();
        if (isShown) setText(data);
      } catch (failure) {
        if (isShown) complain(failure);
        // Passed on even when it has been reported, because a swallowed failure would look to
        // `loadUntilDone` like a finished load.
        throw failure;
      }
    }
    void loadUntilDone('own QR code', load, () => isShown);
    return () => {
      isShown = false;
    };
  }, []);
  return text;
}
