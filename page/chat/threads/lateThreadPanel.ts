/*
 * Hands `lateView` a dynamic import, so the panel's module loads separately.
 */
import { lateView } from '@/framework/late/lateView';

export const ThreadPanel = lateView(() => import('./ThreadPanel').then((code) => code.ThreadPanel));
