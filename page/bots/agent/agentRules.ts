// How an agent's report is worded and judged.
import { dateFormat } from '@/framework/format/time';
import { i18n, t } from '@/framework/text/i18n';
import { finiteNumberOf, textOf } from '@/imClient/contents';
import type { JsonObject } from '@/imClient/frames';
import { amountOf, recordsOf } from '@/messages/payload';

/** Stands for whatever the agent has left out. */
export const MISSING = '—';

const MINUTE = 60_000;
const HOUR = 60 * MINUTE;
const DAY = 24 * HOUR;
/**
 * The comparisons below decide on which side a limit itself falls: a latency of exactly 100 is
 * still good, exactly 4 GB is enough, and exactly 70 percent is not yet nearly full.
 */
const SLOW_LATENCY_MS = 100;
const ENOUGH_MEMORY_GB = 4;
const FULL_CONTEXT_PERCENT = 70;

type Health = 'success' | 'warning' | 'error';

/**
 * A number is taken as milliseconds since the epoch, anything else is parsed as text. An invalid
 * Date is turned into undefined, so callers have one case to test and never meet NaN.
 */
export function dateOf(time: unknown): Date | undefined {
  const date = new Date(finiteNumberOf(time) ?? textOf(time));
  return Number.isNaN(date.getTime()) ? undefined : date;
}

export function formatDateTime(time: unknown): string {
  const date = dateOf(time);
  if (!date) return MISSING;
  if (i18n.getLocale() === 'zh-CN') return dateFormat(date, 'yyyy-MM-dd hh:mm:ss');
  const two = '2-digit';
  return i18n.format.dateTime(date, { year: 'numeric', month: two, day: two, hour: two, minute: two, second: two });
}

export function getRelativeTime(time: unknown, now = Date.now()): string {
  const date = dateOf(time);
  if (!date) return t('base.claw.unknown');
  // A reporting clock that runs ahead of ours would give a negative age; it is held at 0 and reads
  // as the current minute.
  const age = Math.max(now - date.getTime(), 0);
  // The minus sign makes the wording refer to the past. Ages are rounded down in the largest unit
  // that fits, so 90 minutes read as 1 hour ago and 47 hours still count as one day.
  if (age < HOUR) return i18n.format.relativeTime(-Math.floor(age / MINUTE), 'minute');
  if (age < DAY) return i18n.format.relativeTime(-Math.floor(age / HOUR), 'hour');
  return i18n.format.relativeTime(-Math.floor(age / DAY), 'day');
}

export function getReportFreshness(time: unknown, now = Date.now()): Health {
  // An unreadable time becomes minus infinity, which makes the age infinite and ends in "error"
  // without a branch of its own.
  const age = now - (dateOf(time)?.getTime() ?? Number.NEGATIVE_INFINITY);
  if (age < 2 * HOUR) return 'success';
  return age < 6 * HOUR ? 'warning' : 'error';
}

export function formatAmount(value: unknown, decimals = 0, unit = ''): string {
  const number = finiteNumberOf(value);
  // Zero is a value and is printed with its unit; the dash is for a missing number alone.
  return number === undefined ? MISSING : number.toFixed(decimals) + unit;
}

export function healthChecksOf(runtime: JsonObject): { status: Health; label: string; value: string }[] {
  const isRunning = runtime.process_status === 'running';
  const nodeVersion = textOf(runtime.nodejs_version);
  // The list has the same four checks in the same order however little was reported, and the
  // labels serve as React keys, so they must differ. Memory is judged before rounding: 3.9 warns
  // although it is shown as 4GB.
  return [
    {
      label: t('base.claw.overview.process'),
      status: isRunning ? 'success' : 'error',
      value: t(isRunning ? 'base.claw.overview.running' : 'base.claw.overview.stopped'),
    },
    { label: t('base.claw.overview.gatewayConnection'), ...gatewayHealthOf(runtime) },
    { label: 'Node.js', status: nodeVersion ? 'success' : 'error', value: nodeVersion || MISSING },
    {
      label: t('base.claw.overview.memory'),
      status: amountOf(runtime.memory_gb) >= ENOUGH_MEMORY_GB ? 'success' : 'warning',
      value: formatAmount(runtime.memory_gb, 0, 'GB'),
    },
  ];
}

function gatewayHealthOf(runtime: JsonObject): { status: Health; value: string } {
  const latency = finiteNumberOf(runtime.network_latency_ms);
  // The connection is judged before the latency, so a latency reported along with a lost
  // connection does not count. A connected gateway without a latency is still good.
  if (runtime.gateway_status !== 'connected') return { status: 'error', value: t('base.claw.overview.disconnected') };
  if (latency === undefined) return { status: 'success', value: t('base.claw.overview.connected') };
  const value = t('base.claw.overview.latency', { values: { value: latency.toFixed(2) } });
  return { status: latency > SLOW_LATENCY_MS ? 'warning' : 'success', value };
}

const SESSION_BADGES = new Map<string, { text: string; tone?: Health }>([
  ['running', { text: 'RUNNING', tone: 'success' }],
  ['done', { text: 'DONE' }],
  ['failed', { text: 'FAILED', tone: 'error' }],
  ['killed', { text: 'KILLED', tone: 'error' }],
  ['timeout', { text: 'TIMEOUT', tone: 'error' }],
]);

export type SessionView = ReturnType<typeof toSessionView>;

/** The running ones first; otherwise in the service's order. */
export function sessionsOf(card: JsonObject): SessionView[] {
  // Running sessions rank 0 and all others 1. The sort is stable, which keeps the given order
  // within each rank, and toSorted leaves the card's own array untouched.
  const rank = (session: JsonObject) => Number(session.status !== 'running');
  return recordsOf(card.sessions)
    .toSorted((a, b) => rank(a) - rank(b))
    .map(toSessionView);
}

/**
 * Texts that were left out come out empty, and lastActiveAt stays raw because formatDateTime reads
 * it. A missing status is treated as done, whereas an unfamiliar one yields no badge.
 */
function toSessionView(session: JsonObject) {
  const [displayName, peerName] = [textOf(session.peer_display_name), textOf(session.peer_name)];
  return {
    sessionId: textOf(session.session_id),
    key: textOf(session.session_key),
    badge: SESSION_BADGES.get(textOf(session.status) || 'done'),
    channel: channelTextOf(session),
    party: displayName && peerName ? `${displayName} (${peerName})` : displayName || peerName,
    model: textOf(session.model),
    lastActiveAt: session.last_active_at,
    context: contextOf(amountOf(session.context_used), amountOf(session.context_total)),
  };
}

function channelTextOf({ channel, peer_type: peerType }: JsonObject): string {
  const name = channel === 'feishu' ? t('base.claw.channel.feishu') : textOf(channel) || MISSING;
  // Any other peer type leaves the bare channel name, without brackets.
  return peerType === 'private' || peerType === 'group' ? `${name}（${t(`base.claw.peer.${peerType}`)}）` : name;
}

/**
 * A total of 0 gives 0 percent instead of a division by zero. 71,000 of 100,000 gives 71 and the
 * text "71.0K / 100K (71%)". Fullness is judged on the rounded percentage, so 70.4 is not nearly
 * full but 70.6 is.
 */
function contextOf(used: number, total: number) {
  const percent = total > 0 ? Math.round((used / total) * 100) : 0;
  const text = `${(used / 1000).toFixed(1)}K / ${(total / 1000).toFixed(0)}K (${percent}%)`;
  return { percent, text, isNearlyFull: percent > FULL_CONTEXT_PERCENT };
}
