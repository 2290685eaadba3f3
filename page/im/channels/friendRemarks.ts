import { currentImRuntime } from '@/framework/im/currentImRuntime';
import { textOf } from '@/imClient/contents';
import type { ImClient } from '@/imClient/ImClient';

const remarks = new WeakMap<ImClient, Map<string, string>>();

/** What the service's list of friends says. No list of members does, and most people's own records are never loaded. */
export function noteFriendRemarks(im: ImClient, friends: readonly { uid: string; remark?: unknown }[]): void {
  const known = remarks.get(im) ?? new Map<string, string>();
  for (const { uid, remark } of friends) known.set(uid, textOf(remark));
  remarks.set(im, known);
}

export const friendRemark = (uid: string) => remarks.get(currentImRuntime())?.get(uid);
