import { ZERuv } from '@/framework/app/ZERuv';
import { Notice } from '@/framework/controls/Notice';
import { ProgressBar } from '@/framework/controls/ProgressBar';
import { VZButton } from '@/framework/controls/VZButton';
import { VZModal } from '@/framework/controls/VZModal';
import { useI18n } from '@/framework/text/I18nProvider';
import type { AppUpdateState, AppVersionInfo } from './appUpdate';
import './UpdateDialog.css';

const BYTES_PER_MB = 1024 * 1024;

export interface UpdateDialogProps extends AppUpdateState {
  onSetShowAppVersion(show: boolean): void;
  onInstallUpdate(): void;
  onCancelUpdateDownload(): void;
  onQuitApp(): void;
}

/** Offers a desktop update and shows its download. The only ways past a forced update are installing and quitting. */
export function UpdateDialog(props: UpdateDialogProps) {
  const { t } = useI18n();
  const { showAppUpdate: downloading, showAppUpdateOperation: offered, lastVersionInfo } = props;
  const forced = lastVersionInfo?.forceUpdate ?? false;
  const closable = !forced && !downloading;
  const close = () => props.onSetShowAppVersion(false);

  const footer = (
    <>
      {forced ? (
        <VZButton onClick={() => props.onQuitApp()}>{t('base.navRail.settingsCenter.value.quitZuno')}</VZButton>
      ) : (
        <VZButton onClick={downloading ? () => props.onCancelUpdateDownload() : close}>
          {t('base.common.cancel')}
        </VZButton>
      )}
      {!downloading && (
        <VZButton variant="primary" onClick={() => props.onInstallUpdate()}>
          {t('base.common.update')}
        </VZButton>
      )}
    </>
  );

  return (
    <VZModal
      visible={props.showAppVersion}
      title={t('base.navRail.settingsPanel.updateCheckTitle')}
      width={480}
      options={{ closable, closeOnEsc: closable, maskClosable: false }}
      onCancel={close}
      footer={downloading || offered ? footer : null}
    >
      <div className="vz-update">
        {lastVersionInfo && <UpdateSummary {...lastVersionInfo} />}
        {downloading && <UpdateProgress progress={props.appUpdateProgress} bytes={props.appUpdateDownloadedBytes} />}
        {forced && !downloading && (
          <Notice tone="warning">{t('base.navRail.settingsPanel.forceUpdateRequired')}</Notice>
        )}
      </div>
    </VZModal>
  );
}

function UpdateSummary({ appVersion, updateDesc }: AppVersionInfo) {
  const { t } = useI18n();
  return (
    <>
      <dl className="vz-update__versions">
        <dt>{t('base.navRail.settingsPanel.currentVersion')}</dt>
        <dd>{ZERuv.config.appVersion}</dd>
        <dt>{t('base.navRail.settingsPanel.targetVersion')}</dt>
        <dd>
          <b>{appVersion}</b>
        </dd>
      </dl>
      {updateDesc && (
        <section>
          <h3>{t('base.navRail.settingsPanel.updateContent')}</h3>
          <p className="vz-update__notes">{updateDesc}</p>
        </section>
      )}
    </>
  );
}

function UpdateProgress({ progress, bytes }: { progress: number; bytes: number }) {
  const { t } = useI18n();
  const label = t('base.navRail.settingsPanel.updatingTitle');
  const percent = progress < 0 ? undefined : Math.min(100, Math.round(progress));
  return (
    <div>
      <p className="vz-update__progress">
        <span>{label}</span>
        <span>{percent === undefined ? formatDownloadedBytes(bytes) : `${percent}%`}</span>
      </p>
      <ProgressBar label={label} percent={percent} />
    </div>
  );
}

function formatDownloadedBytes(bytes: number): string {
  return bytes > 0 ? `${(bytes / BYTES_PER_MB).toFixed(1)} MB` : '';
}
