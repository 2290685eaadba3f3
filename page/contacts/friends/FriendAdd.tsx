import { QrCode } from 'lucide-react';
import { useEffect, useState } from 'react';
import { ZERuv } from '@/framework/app/ZERuv';
import { beginDeed } from '@/framework/controls/deed';
import { IconButton } from '@/framework/controls/IconButton';
import { Search } from '@/framework/controls/Search';
import { Spinner } from '@/framework/controls/Spinner';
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
  const [text, setText] = useState('');
  const [searching, setSearching] = useState(false);
  const [latest] = useState(() => new LatestAnswer());
  useEffect(() => () => latest.drop(), [latest]);

  function search(keyword: string) {
    if (!keyword) return;
    setSearching(true);
    const complain = beginDeed('base.globalSearch.searchFailedRetry');
    void latest.run(
      () => ZERuv.dataSource.commonDataSource.searchUser(keyword),
      ({ exist, data }) => {
        setSearching(false);
        if (exist === 1 && data) ZERuv.shared.baseContext?.showUserInfo(data.uid, undefined, data.vercode);
        else complain(t('contacts.friendAdd.userNotFound'));
      },
      (error) => {
        setSearching(false);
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
        autoFocus
        value={text}
        placeholder={t('contacts.friendAdd.searchPlaceholder', { values: { appName } })}
        suffix={searching && <Spinner size="sm" label={t('contacts.list.loading')} />}
        onChange={setText}
        onEnterPress={() => search(text.trim())}
      />
      <p className="vz-friend-add__own">
        {t('contacts.friendAdd.myShortNo', { values: { appName, shortNo: ZERuv.loginInfo.shortNo } })}
        <IconButton size="sm" icon={<QrCode />} label={qrCodeTitle} onClick={() => ZERuv.routeLeft.push(qrCodePage)} />
      </p>
    </LeftPage>
  );
}
