import { QrCode } from 'lucide-react';
import { useEffect, useRef, useState } from 'react';
import { ZERuv } from '@/framework/app/ZERuv';
import { beginDeed } from '@/framework/controls/deed';
import { IconButton } from '@/framework/controls/IconButton';
import { Search } from '@/framework/controls/Search';
import { Spinner } from '@/framework/controls/Spinner';
import { VZButton } from '@/framework/controls/VZButton';
import { lateView } from '@/framework/late/lateView';
import { LatestAnswer } from '@/framework/requests/latestAnswer';
import { useI18n } from '@/framework/text/I18nProvider';
import { LeftPage } from '../lists/LeftPage';
import './FriendAdd.css';

const QRCodeMy = lateView(() => import('../profile/QRCodeMy').then((code) => code.QRCodeMy));

/** Finds somebody by their ID or phone number and opens their profile, where the request is written. */
export function FriendAdd() {
  const { t } = useI18n();
  const { appName } = ZERuv.config;
  const field = useRef<HTMLInputElement>(null);
  const [text, setText] = useState('');
  /** What is being looked for. */
  const [asked, setAsked] = useState('');
  const [latest] = useState(() => new LatestAnswer());
  useEffect(() => () => latest.drop(), [latest]);

  function search() {
    // A click that ends a composition comes before its text.
    const keyword = field.current?.value.trim();
    // Another press would delay the answer, since the browser sends equal requests one after the other.
    if (!keyword || keyword === asked) return;
    setAsked(keyword);
    const complain = beginDeed('base.globalSearch.searchFailedRetry');
    void latest.run(
      () => ZERuv.dataSource.commonDataSource.searchUser(keyword),
      ({ exist, data }) => {
        setAsked('');
        if (exist === 1 && data) ZERuv.shared.baseContext?.showUserInfo(data.uid, undefined, data.vercode);
        else complain(t('contacts.friendAdd.userNotFound'));
      },
      (error) => {
        setAsked('');
        complain(error);
      },
    );
  }

  const qrCodeTitle = t('base.qrCodeMy.title');
  const qrCodePage = (
    <LeftPage title={qrCodeTitle}>
      <QRCodeMy />
    </LeftPage>
  );
  return (
    <LeftPage title={t('contacts.friendAdd.title')}>
      <Search
        ref={field}
        autoFocus
        value={text}
        placeholder={t('contacts.friendAdd.searchPlaceholder', { values: { appName } })}
        suffix={
          text.trim() && (
            // Not disabled meanwhile, which would cost the button or, with a double click, the field its focus.
            <VZButton size="sm" keepFocus icon={asked && <Spinner size="sm" />} onClick={search}>
              {t('base.common.search')}
            </VZButton>
          )
        }
        onChange={setText}
        onEnterPress={search}
      />
      <p className="vz-friend-add__own">
        {t('contacts.friendAdd.myShortNo', { values: { appName, shortNo: ZERuv.loginInfo.shortNo } })}
        <IconButton size="sm" icon={<QrCode />} label={qrCodeTitle} onClick={() => ZERuv.routeLeft.push(qrCodePage)} />
      </p>
    </LeftPage>
  );
}
