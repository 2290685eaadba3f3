import { subscribeBus } from '../app/bus';
import { noticeWriting } from '../focus/writing';
import { lateCode } from '../late/lateCode';
import { askBy, wholePage } from './places';

askBy(lateCode(() => import('./askToLeave')));

/** Has the browser ask before the page takes unfinished work along. A session that ends can't wait: there it is kept. */
export function guardPageEnd(): void {
  window.addEventListener('beforeunload', (event) => {
    if (wholePage.isLostWithPage) event.preventDefault();
  });
  noticeWriting();
  subscribeBus('vz:session-ended', (deeds) => deeds.push(wholePage.end('page')));
}
