/*
 * Holds the English half of "base.signIn", the small dictionary that `i18n.ts` registers at once,
 * while the large "base" one waits for `loadBaseTexts`.
 */
import type { Translation } from '../textTree';
import type zhCN from './zh-CN';

/**
 * Keys are read with "base." in front, as in `base.common.ok`. The dictionary test wants the same
 * keys and placeholders as in zh-CN, so change both together.
 */
export default {
  'api.error.notFound': 'Request URL not found (404)',
  'api.error.sessionExpired': 'Session expired. Please log in again.',
  'api.error.forbidden': 'Permission denied',
  'api.error.rateLimited': 'Too many requests. Please try again later.',
  'api.error.timeout': 'Request timed out. Please check your network and retry.',
  'api.error.network': 'Network error. Please check your network and retry.',
  'api.error.unknown': 'Unknown error',
  'common.cancel': 'Cancel',
  'common.clear': 'Clear',
  'common.close': 'Close',
  'common.ok': 'OK',
  'errorBoundary.module': 'This section',
  'errorBoundary.title': '{{module}} couldn’t be loaded',
  'errorBoundary.unknownError': 'An unknown error occurred',
  'filePreview.retry': 'Retry',
  'joinSuccessToast.groupJoined': '✅ Joined "{{name}}" group chat',
  'navRail.language.switchToChinese': 'Switch to 简体中文',
  'navRail.language.switchToEnglish': 'Switch to English',
} satisfies Translation<typeof zhCN>;
