export interface AppVersionInfo {
  appVersion: string;
  /** The release notes. */
  updateDesc: string;
  forceUpdate: boolean;
}

/** What the update dialog shows. */
export interface AppUpdateState {
  /** The dialog is open. */
  showAppVersion: boolean;
  /** A download is running. */
  showAppUpdate: boolean;
  /** The update can be started. */
  showAppUpdateOperation: boolean;
  /** Percent; negative while the size is unknown. */
  appUpdateProgress: number;
  appUpdateDownloadedBytes: number;
  /** The update that was offered last. */
  lastVersionInfo?: AppVersionInfo;
}
