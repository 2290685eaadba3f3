/*
 * Draws the update dialog from state that its owner holds: whether it shows, whether an update is
 * offered or downloading, and what the new version brings. The buttons only call back, and the
 * owner's next props change the picture. Two facts shape it throughout, whether the update is
 * forced and whether the download is running.
 */
import { ZERuv } from '@/framework/app/ZERuv';
import { Notice } from '@/framework/controls/Notice';
import { VZButton } from '@/framework/controls/VZButton';
import { VZModal } from '@/framework/controls/VZModal';
import { lateView } from '@/framework/late/lateView';
import { useI18n } from '@/framework/text/I18nProvider';
import { UpdateProgressCircle } from './about/UpdateProgressCircle';
import { UpdateRocketIllustration } from './about/UpdateRocketIllustration';
import type { AppUpdateState, AppVersionInfo } from './appUpdate';
import './UpdateDialog.css';

/**
 * Created once, outside the components, so that a redraw keeps the same component type. The import
 * gives the renderer a chunk of its own.
 */
const ChangelogMarkdown = lateView(() => import('./about/ChangelogMarkdown').then((m) => m.ChangelogMarkdown));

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
  // Without version information the update counts as not forced, so the dialog can be closed.
  const forced = lastVersionInfo?.forceUpdate ?? false;
  // Closing is open to the user only before the download of an update that isn't forced. During
  // such a download the cancel button stops it instead.
  const closable = !forced && !downloading;
  // Hides nothing by itself; the dialog goes when the owner passes `showAppVersion` as false.
  const close = () => props.onSetShowAppVersion(false);

  // Idle, there are two buttons: quit and update when forced, cancel and update otherwise. During
  // the download one is left, quit or cancel, and cancel then ends the download rather than
  // closing the dialog.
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

  // With neither an offer nor a download there is no footer. A click on the mask never closes the
  // dialog, while the close button and Escape follow `closable`.
  return (
    <VZModal
      visible={props.showAppVersion}
      title={t('base.navRail.settingsPanel.updateCheckTitle')}
      width={480}
      bodyStyle={{ display: 'flex', flexDirection: 'column' }}
      options={{ closable, closeOnEsc: closable, maskClosable: false }}
      onCancel={close}
      footer={downloading || offered ? footer : null}
    >
      <div className="vz-update">
        {downloading ? (
          <UpdateProgressCircle progress={props.appUpdateProgress} bytes={props.appUpdateDownloadedBytes} />
        ) : (
          <UpdateRocketIllustration />
        )}
        {lastVersionInfo && <UpdateSummary {...lastVersionInfo} />}
        {forced && !downloading && (
          <Notice tone="warning">{t('base.navRail.settingsPanel.forceUpdateRequired')}</Notice>
        )}
      </div>
    </VZModal>
  );
}

/**
 * `appVersion` is the version to be installed; the running one comes from the config. Without a
 * description the section of notes is left out, heading included.
 */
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
        <section className="vz-update__notes">
          <h3>{t('base.navRail.settingsPanel.updateContent')}</h3>
          <ChangelogMarkdown content={updateDesc} />
        </section>
      )}
    </>
  );
}
