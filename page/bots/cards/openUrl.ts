import { Zoz } from '@/framework/analytics/zoz';
import { ZERuv } from '@/framework/app/ZERuv';
import { isSafeUrl } from '@/framework/format/security';

const SUMMARY_DETAIL_PATH_RE = /^\/s\/([\w-]+)\/?$/;

/** Follows a card's link. One to a summary opens inside the client, whatever host it names. */
export function openUrl(address: string): void {
  if (!isSafeUrl(address)) return;
  const { href, pathname, searchParams } = new URL(address);
  const summaryId = SUMMARY_DETAIL_PATH_RE.exec(pathname)?.[1];
  if (summaryId && ZERuv.openSummaryDetail) {
    Zoz.shared.track('smart_summary_notification_clicked', { summary_id: summaryId });
    ZERuv.openSummaryDetail(summaryId, searchParams.get('sp') || searchParams.get('space') || undefined);
  } else {
    // As it was parsed: a browser would read "https:x" against the page's own address.
    window.open(href, '_blank', 'noopener,noreferrer');
  }
}
