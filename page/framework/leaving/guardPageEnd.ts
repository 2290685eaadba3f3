import { subscribeBus } from '../app/bus';
import { FIELD, noticeWriting } from '../focus/writing';
import { lateCode } from '../late/lateCode';
import { askBy, wholePage } from './places';

askBy(lateCode(() => import('./askToLeave')));

/** Has the browser ask before the page takes unfinished work along. A session that ends can't wait: there it is kept. */
export function guardPageEnd(): void {
  window.addEventListener('beforeunload', (event) => {
    if (wholePage.isLostWithPage) event.preventDefault();
  });
  for (const type of ['dragenter', 'dragover', 'drop'] as const) window.addEventListener(type, refuseFiles);
  noticeWriting();
  subscribeBus('vz:session-ended', (deeds) => deeds.push(wholePage.end('page')));
}

/** Browsers open dropped files in the page's place. A field may take the address of a picture from another page. */
function refuseFiles(event: DragEvent): void {
  const { target, defaultPrevented, dataTransfer } = event;
  if (defaultPrevented || !dataTransfer?.types.includes('Files')) return;
  if (dataTransfer.types.length > 1 && target instanceof Element && target.matches(FIELD)) return;
  event.preventDefault();
  dataTransfer.dropEffect = 'none';
}
