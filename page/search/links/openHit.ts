// Documents and drive files are web pages of their own: a tab in a browser, the system's browser in the shell.
import { beginDeed } from '@/framework/controls/deed';
import { buildDocLink, webOrigin } from '@/framework/navigation/docLink';
import { type OpenOptions, openOutside } from '@/framework/navigation/openOutside';
import { t } from '@/framework/text/i18n';
import type { DriveSearchHit } from '../service/searchRecords';

/** Call it within the click, or the browser takes the tab for a pop-up. */
export async function openDocHit(hit: { docId: string }, options?: OpenOptions): Promise<void> {
  const complain = beginDeed('base.globalSearch.docs.popupBlocked');
  if (!(await openOutside(buildDocLink(hit), options))) complain(undefined, { tone: 'warning' });
}

/** Call it within the click too. */
export async function openDriveFileHit(hit: DriveSearchHit, options?: OpenOptions): Promise<void> {
  const complain = beginDeed('base.globalSearch.drive.popupBlocked');
  const address = buildDriveFileHitUrl(hit);
  if (!address) {
    const reason = hit.type === 'doc' ? 'doc hit missing ref_id' : 'folder hit should be filtered out server-side';
    console.warn(`[GlobalSearch] ${reason}; skipping`, hit.file_id);
    complain(t('base.globalSearch.drive.unavailable'), { tone: 'warning' });
  } else if (!(await openOutside(address, options))) {
    complain(undefined, { tone: 'warning' });
  }
}

function buildDriveFileHitUrl({ type, ref_id, file_id, name, size, space_id }: DriveSearchHit): string | undefined {
  if (type === 'folder') return undefined;
  if (type === 'doc') return ref_id ? buildDocLink({ docId: ref_id }) : undefined;
  const query = new URLSearchParams({ name: name ?? '', size: String(size ?? ''), spaceId: space_id });
  return `${webOrigin()}/drive/f/${encodeURIComponent(file_id)}?${query}`;
}
