// A join ends in a page load, so its confirmation waits in session storage for the main window.

import { readStoredJson, safeSessionStorage } from '@/framework/session/safeStorage';
import { isJsonObject } from '@/imClient/frames';

const NOTICE_KEY = 'pendingJoinSuccessNotice';

export interface JoinSuccessNotice {
  spaceId: string;
  spaceName: string;
  /** What was joined: the space itself, or something in it. */
  entityName: string;
  /** The user goes on working in another space. */
  crossSpace: boolean;
}

function saveJoinSuccessNotice(notice: JoinSuccessNotice): void {
  safeSessionStorage.setItem(NOTICE_KEY, JSON.stringify(notice));
}

function clearJoinSuccessNotice(): void {
  safeSessionStorage.removeItem(NOTICE_KEY);
}

/** Answers the notice once. */
export function consumeJoinSuccessNotice(): JoinSuccessNotice | null {
  const stored = readStoredJson(safeSessionStorage, NOTICE_KEY);
  clearJoinSuccessNotice();
  return toNotice(stored);
}

export function computeAndSaveJoinSuccess(
  joined: Partial<Omit<JoinSuccessNotice, 'crossSpace'>>,
  previousSpaceId: string,
): JoinSuccessNotice {
  const spaceId = joined.spaceId ?? '';
  const spaceName = joined.spaceName ?? '';
  const crossSpace = spaceId !== '' && previousSpaceId !== '' && spaceId !== previousSpaceId;
  const notice = { spaceId, spaceName, entityName: joined.entityName ?? spaceName, crossSpace };
  saveJoinSuccessNotice(notice);
  return notice;
}

function toNotice(stored: unknown): JoinSuccessNotice | null {
  if (!isJsonObject(stored)) return null;
  const { spaceId, spaceName, entityName, crossSpace } = stored;
  if (typeof spaceId !== 'string' || typeof spaceName !== 'string') return null;
  return {
    spaceId,
    spaceName,
    entityName: typeof entityName === 'string' ? entityName : spaceName,
    crossSpace: crossSpace === true,
  };
}
