import { lateCode } from '@/framework/late/lateCode';

/**
 * Reads formatted text. Its parser is as large as the list of chats, which it would hold up. Whatever comes with or
 * after the session's code finds it there; a view that can be drawn sooner follows it by `useLateCode`.
 */
export const textReader = lateCode(() => import('../markdown/reading/readText').then((code) => code.readText));
