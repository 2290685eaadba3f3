// Sign-in, gate and main window follow one another within moments, and each needs the user's spaces. They share a list.

import { ZERuv } from '@/framework/app/ZERuv';
import { type AsyncCache, createAsyncCache } from '@/framework/requests/asyncCache';
import type { SpaceRecord } from './spaceRecords';
import { SpaceService } from './spaceService';

const SHARED_FOR_MS = 10_000;

const caches = new WeakMap<ZERuv, AsyncCache<SpaceRecord[]>>();

export function loadMySpaces(): Promise<SpaceRecord[]> {
  return cache().get(sessionKey(), () => SpaceService.shared.getMySpaces());
}

/** The list that was loaded last in this session, if any. */
export function peekMySpaces(): SpaceRecord[] | undefined {
  return cache().peek(sessionKey());
}

/** For after a change. A request that is under way may have left before it, so that is no longer shared either. */
export function forgetMySpaces(): void {
  cache().invalidate();
}

export function reloadMySpaces(): Promise<SpaceRecord[]> {
  forgetMySpaces();
  return loadMySpaces();
}

function cache(): AsyncCache<SpaceRecord[]> {
  const lists = caches.get(ZERuv.shared) ?? createAsyncCache({ ttlMs: SHARED_FOR_MS });
  caches.set(ZERuv.shared, lists);
  return lists;
}

const sessionKey = () => String(ZERuv.loginInfo.sessionRevision);
