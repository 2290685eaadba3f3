// Every channel between the page and the shell. What each one carries stands in `desktopRecords.ts`.

// Messages: the page sends, nothing comes back.
export const IPC_CONVERSATION_UNREAD_COUNT = 'conversation-manager-unread-count';
/**
 * Messages get no reply, so the outcome of a check has to reach the page as a separate event, such
 * as `IPC_UPDATE_AVAILABLE` or `IPC_UPDATE_ERROR` below.
 */
export const IPC_UPDATE_CHECK = 'check-update';
/**
 * The string reads like an install, but the type of this channel carries no values and its
 * counterpart is the cancel message below. Search for the constant, not the text.
 */
export const IPC_UPDATE_DOWNLOAD = 'update-app';
export const IPC_UPDATE_CANCEL_DOWNLOAD = 'cancel-update-download';
export const IPC_SCREENSHOTS_START = 'screenshots-start';
export const IPC_RESTART_APP = 'restart-app';
export const IPC_QUIT_APP = 'quit-app';

// Requests: the page asks and gets one reply.
export const IPC_MEDIA_ACCESS_STATUS = 'get-media-access-status';
export const IPC_NOTIFICATION_SHOW = 'show-native-notification';
export const IPC_NOTIFICATION_CLOSE = 'close-native-notification';
export const IPC_NOTIFICATION_CLOSE_ALL = 'close-all-native-notifications';
export const IPC_NOTIFICATION_TEST_ICON = 'test-notification-icon';
export const IPC_WINDOW_IS_FOCUSED = 'is-window-focused';
export const IPC_KEEP_AWAKE_GET = 'keep-awake-get';
export const IPC_KEEP_AWAKE_SET = 'keep-awake-set';
export const IPC_DESKTOP_SETTINGS_GET = 'desktop-settings-get';
export const IPC_DESKTOP_SETTINGS_SET = 'desktop-settings-set';
export const IPC_DOWNLOAD_SETTINGS_GET = 'download-settings-get';
export const IPC_DOWNLOAD_SETTINGS_SET = 'download-settings-set';
export const IPC_DOWNLOAD_DIRECTORY_CHOOSE = 'download-directory-choose';
export const IPC_DOWNLOAD_URL = 'download-url';
export const IPC_OPEN_SYSTEM_SETTINGS = 'open-system-settings';
export const IPC_OIDC_AUTHORIZE_START = 'oidc-authorize-start';
export const IPC_OIDC_AUTHORIZE_END = 'oidc-authorize-end';
export const IPC_OIDC_HTTP_REQUEST = 'oidc-http-request';
export const IPC_OIDC_OPEN_EXTERNAL = 'oidc-open-external';
/**
 * Some names have a prefix and others don't. The string as a whole is the channel's name, so both
 * sides have to take it from here; a changed prefix makes it another channel.
 */
export const IPC_OIDC_CLEAR_AUTH_SESSION = 'zuno:oidc:clear-auth-session';
export const IPC_TRUSTED_DOMAINS_GET = 'trusted-domains-get';
export const IPC_TRUSTED_DOMAIN_REMOVE = 'trusted-domain-remove';
export const IPC_ASK_TRUST_CONVOY_HOST = 'convoy:ask-trust-host';
export const IPC_OPEN_EXTERNAL_URL = 'zuno:open-external-url';
/**
 * The one reply ends the job. What happens in between travels as `IPC_VIDEO_COMPRESS_PROGRESS`,
 * since a request can't answer twice.
 */
export const IPC_VIDEO_COMPRESS = 'zuno:video:compress';

// Events: the shell tells one page.
export const IPC_DOWNLOAD_STATUS = 'download-status';
export const IPC_NOTIFICATION_CLICKED = 'notification-clicked';
export const IPC_NOTIFICATION_ACTION_CLICKED = 'notification-action-clicked';
export const IPC_SCREENSHOTS_OK = 'screenshots-ok';
export const IPC_DEEP_LINK = 'deep-link';
export const IPC_SHOW_CONVERSATIONS = 'show-conversations';
export const IPC_UPDATE_ERROR = 'update-error';
export const IPC_UPDATE_AVAILABLE = 'update-available';
export const IPC_UPDATE_NOT_AVAILABLE = 'update-not-available';
/**
 * This is about the app's own update. The similar 'download-status' above is about files that the
 * user downloads.
 */
export const IPC_UPDATE_DOWNLOAD_PROGRESS = 'download-progress';
export const IPC_UPDATE_DOWNLOADED = 'update-downloaded';
export const IPC_VIDEO_COMPRESS_PROGRESS = 'zuno:video:compress-progress';

/**
 * `as const` keeps the literal names. Without it the elements would widen to `string`, and the
 * channel types below could no longer pick a record by name. A new message needs its constant, a
 * place in this list and an entry in `Messages`.
 */
export const ALLOWED_SEND_CHANNELS = [
  IPC_UPDATE_CHECK,
  IPC_UPDATE_CANCEL_DOWNLOAD,
  IPC_UPDATE_DOWNLOAD,
  IPC_CONVERSATION_UNREAD_COUNT,
  IPC_SCREENSHOTS_START,
  IPC_RESTART_APP,
  IPC_QUIT_APP,
] as const;

/**
 * A request that stands in `Requests` but not here compiles, yet the typed bridge won't accept its
 * name.
 */
export const ALLOWED_INVOKE_CHANNELS = [
  IPC_MEDIA_ACCESS_STATUS,
  IPC_NOTIFICATION_SHOW,
  IPC_NOTIFICATION_CLOSE,
  IPC_NOTIFICATION_CLOSE_ALL,
  IPC_NOTIFICATION_TEST_ICON,
  IPC_WINDOW_IS_FOCUSED,
  IPC_KEEP_AWAKE_GET,
  IPC_KEEP_AWAKE_SET,
  IPC_DESKTOP_SETTINGS_GET,
  IPC_DESKTOP_SETTINGS_SET,
  IPC_DOWNLOAD_SETTINGS_GET,
  IPC_DOWNLOAD_SETTINGS_SET,
  IPC_DOWNLOAD_DIRECTORY_CHOOSE,
  IPC_DOWNLOAD_URL,
  IPC_OPEN_SYSTEM_SETTINGS,
  IPC_OIDC_AUTHORIZE_START,
  IPC_OIDC_AUTHORIZE_END,
  IPC_OIDC_HTTP_REQUEST,
  IPC_OIDC_OPEN_EXTERNAL,
  IPC_OIDC_CLEAR_AUTH_SESSION,
  IPC_TRUSTED_DOMAINS_GET,
  IPC_TRUSTED_DOMAIN_REMOVE,
  IPC_ASK_TRUST_CONVOY_HOST,
  IPC_OPEN_EXTERNAL_URL,
  IPC_VIDEO_COMPRESS,
] as const;

/**
 * The direction differs from the two lists above: these are names that the page may listen to, not
 * names that it may use to send.
 */
export const ALLOWED_RECEIVE_CHANNELS = [
  IPC_DOWNLOAD_STATUS,
  IPC_NOTIFICATION_CLICKED,
  IPC_NOTIFICATION_ACTION_CLICKED,
  IPC_SCREENSHOTS_OK,
  IPC_DEEP_LINK,
  IPC_SHOW_CONVERSATIONS,
  IPC_UPDATE_ERROR,
  IPC_UPDATE_AVAILABLE,
  IPC_UPDATE_NOT_AVAILABLE,
  IPC_UPDATE_DOWNLOAD_PROGRESS,
  IPC_UPDATE_DOWNLOADED,
  IPC_VIDEO_COMPRESS_PROGRESS,
] as const;

/**
 * Indexing a tuple type by `number` gives the union of its elements, here seven literal names. The
 * lists are thus the source of these types, and an added channel widens its union by itself.
 */
export type SendChannel = (typeof ALLOWED_SEND_CHANNELS)[number];
export type InvokeChannel = (typeof ALLOWED_INVOKE_CHANNELS)[number];
export type ReceiveChannel = (typeof ALLOWED_RECEIVE_CHANNELS)[number];
