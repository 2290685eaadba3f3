import { QRCodeSVG } from 'qrcode.react';
import { useEffect, useState } from 'react';
import { ZERuv } from '@/framework/app/ZERuv';
import { Spinner } from '@/framework/controls/Spinner';
import { toast } from '@/framework/controls/toast';
import { VZAvatar } from '@/framework/controls/VZAvatar';
import { extractErrorMsg } from '@/framework/rest/normalizeApiError';
import { useI18n } from '@/framework/text/I18nProvider';
import { VZViewQueueHeader } from '@/framework/viewQueue/VZViewQueueHeader';
import './QRCodeMy.css';

const QR_SIZE = 250;

/** The code that others scan to add the user as a friend. It brings the QR library along. */
export function QRCodeMy({ disableHeader = false }: { disableHeader?: boolean }) {
  const { t } = useI18n();
  const qrcode = useOwnQrText();
  const { loginInfo, config } = ZERuv;
  const title = t('base.qrCodeMy.title');
  return (
    <>
      {!disableHeader && <VZViewQueueHeader title={title} onBack={() => ZERuv.routeLeft.pop()} />}
      <div className="vz-qrcode-my">
        <div className="vz-qrcode-my__person">
          <VZAvatar src={ZERuv.shared.avatarUser(loginInfo.uid)} />
          <b>{loginInfo.selfDisplayName()}</b>
        </div>
        {/* Readers expect black on white, in either theme. */}
        <div className="vz-qrcode-my__code" data-theme="light" aria-busy={!qrcode}>
          {qrcode ? <QRCodeSVG value={qrcode} size={QR_SIZE} level="M" aria-label={title} /> : <Spinner size="lg" />}
        </div>
        <p className="vz-qrcode-my__tip">{t('base.qrCodeMy.scanToAdd', { values: { appName: config.appName } })}</p>
      </div>
    </>
  );
}

function useOwnQrText(): string | undefined {
  const [text, setText] = useState<string>();
  useEffect(() => {
    let isShown = true;
    ZERuv.dataSource.commonDataSource
      .qrcodeMy()
      .then(({ data }) => isShown && setText(data))
      .catch((failure) => isShown && toast.error(extractErrorMsg(failure) || String(failure)));
    return () => {
      isShown = false;
    };
  }, []);
  return text;
}
