/*
 * Lays out the profile from the two view models and keeps no state of its own. Values are read
 * from the profile view model at each render. Clicks that open a dialog or edit the name go to the
 * edit view model, taps on the number go to the profile view model, and choosing a picture or
 * opening the experimental features is left to the parent.
 */
import { Camera, Check, QrCode } from 'lucide-react';
import { ContactText } from '@/contacts/profile/ContactText';
import { truncateContactEmail } from '@/contacts/profile/contactInfo';
import { ZERuv } from '@/framework/app/ZERuv';
import { classNames } from '@/framework/controls/classNames';
import { RealnameVerifiedBadge } from '@/framework/controls/RealnameVerifiedBadge';
import { Spinner } from '@/framework/controls/Spinner';
import { Tooltip } from '@/framework/controls/Tooltip';
import { VZAvatar } from '@/framework/controls/VZAvatar';
import { useI18n } from '@/framework/text/I18nProvider';
import type { MeEditVM } from './MeEditVM';
import { MeInfoNavRow, MeInfoSection } from './MeInfoRows';
import type { MeInfoVM } from './MeInfoVM';
import { NameRow } from './NameRow';
import { startRealnameVerify } from './startRealnameVerify';

interface MeInfoPanelProps {
  me: MeInfoVM;
  /**
   * Besides opening dialogs, its uploadingAvatar flag puts a spinner in place of the camera.
   */
  edit: MeEditVM;
  /**
   * Moves the gender row into the profile section and drops both the preferences and the
   * experimental features.
   */
  embedded: boolean;
  /**
   * Called from the picture in the header and from the avatar row.
   */
  onChooseAvatar(): void;
  onShowExperimentalFeatures(): void;
}

export function MeInfoPanel({ me, edit, embedded, onChooseAvatar, onShowExperimentalFeatures }: MeInfoPanelProps) {
  const { t } = useI18n();
  // Both are missing while the remote config keeps contact details off or no profile has been
  // loaded yet, and their rows then go too.
  const { phone, email } = me.contactInfo;
  const shortNoLabel = t('base.me.shortNo', { values: { appName: ZERuv.config.appName } });
  const shortNo = me.shortNo || t('base.common.notSet');
  // The mark is read from storage at each render, so the section appears as soon as the fifth tap
  // has stored it and notified the listeners.
  const showsLab = !embedded && me.isLabModeEnabled;
  // Has one of two places: last in the profile section when embedded, otherwise alone under the
  // preferences.
  const genderRow = (
    <MeInfoNavRow title={t('base.me.gender')} value={me.sexLabel} onClick={() => edit.showDialog('sex')} />
  );

  // The heading shows selfDisplayName, while NameRow gets the account name, which is what editing
  // starts from. Phone, email and a finished verification have no click handler and so are plain
  // rows; an open verification is a button that starts it.
  return (
    <div className={classNames('vz-me', showsLab && 'vz-me--lab')}>
      <header className="vz-me__header">
        <Tooltip content={t('base.me.changeAvatar')}>
          <button
            type="button"
            className="vz-me__avatar"
            aria-label={t('base.me.changeAvatar')}
            onClick={onChooseAvatar}
          >
            <VZAvatar channel={me.currentUserChannel} size={64} />
            <span className="vz-me__camera">
              {edit.state.uploadingAvatar ? <Spinner size="sm" /> : <Camera size={14} />}
            </span>
          </button>
        </Tooltip>
        <div>
          <div className="vz-me__name">
            <h2>{me.selfDisplayName || t('base.common.notSet')}</h2>
            {me.isRealnameVerified && <RealnameVerifiedBadge />}
          </div>
          <p className="vz-me__short-no">
            {shortNoLabel} <span>{shortNo}</span>
          </p>
        </div>
      </header>

      <MeInfoSection title={t('base.me.profileSection')}>
        <MeInfoNavRow
          title={t('base.me.avatar')}
          right={<VZAvatar channel={me.currentUserChannel} size={24} />}
          showChevron={false}
          onClick={onChooseAvatar}
        />
        <NameRow name={me.name} edit={edit} />
        {phone && <MeInfoNavRow title={t('base.profileContact.phone')} value={<ContactText contact={phone} />} />}
        {email && (
          <MeInfoNavRow
            title={t('base.profileContact.email')}
            value={<ContactText contact={email} shorten={truncateContactEmail} />}
          />
        )}
        <MeInfoNavRow
          title={shortNoLabel}
          value={<span data-each-click>{shortNo}</span>}
          onClick={() => me.handleShortNoTap()}
        />
        <MeInfoNavRow
          title={t('base.me.qrCode')}
          right={<QrCode size={16} />}
          onClick={() => edit.showDialog('qrCode')}
        />
        {embedded && genderRow}
      </MeInfoSection>

      {!embedded && <MeInfoSection title={t('base.me.preferencesSection')}>{genderRow}</MeInfoSection>}

      <MeInfoSection title={t('base.me.accountSecurity')}>
        {me.isRealnameVerified ? (
          <MeInfoNavRow
            title={t('base.me.realname.title')}
            value={me.formatVerifiedAtLabel()}
            right={<Check size={16} className="vz-me-row__done" />}
          />
        ) : (
          <MeInfoNavRow
            title={t('base.me.realname.title')}
            value={t('base.me.realname.verifyNow')}
            onClick={() => void startRealnameVerify()}
          />
        )}
      </MeInfoSection>

      {showsLab && (
        <MeInfoSection title={t('base.me.experimentalFeatures')}>
          <MeInfoNavRow title={t('base.me.experimentalFeatures')} onClick={onShowExperimentalFeatures} />
        </MeInfoSection>
      )}
    </div>
  );
}
