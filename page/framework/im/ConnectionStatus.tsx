/*
 * Draws the state of the IM connection as bars with a short text, and a tooltip with the details.
 * The view model supplies status, latency and the start of the connection; each drawing derives
 * grade, bars and labels from these and keeps nothing itself. The same attributes go to a plain
 * image while connected and to a button otherwise, so a click can reconnect only when there is
 * something to reconnect.
 */
import { ConnectStatus } from '@/imClient/connectManager';
import { classNames } from '../controls/classNames';
import { Tooltip } from '../controls/Tooltip';
import { useI18n } from '../text/I18nProvider';
import { useViewModel } from '../viewModel/useViewModel';
import { ConnectionStatusVM } from './ConnectionStatusVM';
import { connectedForText, connectionQuality } from './connectionQuality';
import './ConnectionStatus.css';

/**
 * Each bar ends at the lower edge of the 16 unit box: 11 + 5, 7 + 9 and 3 + 13.
 */
const BARS = [
  { x: 1, y: 11, height: 5 },
  { x: 6, y: 7, height: 9 },
  { x: 11, y: 3, height: 13 },
];

/**
 * The statuses that have texts of their own here. The component turns the one left out into
 * disconnected before it looks up a label.
 */
type ShownStatus = Exclude<ConnectStatus, typeof ConnectStatus.kicked>;

/** Signal bars for the IM connection. While it is not up, the indicator is a button that reconnects. */
export function ConnectionStatus({ compact = false }: { compact?: boolean }) {
  const { t } = useI18n();
  const vm = useViewModel(() => new ConnectionStatusVM());
  // Being kicked looks like any lost connection, with the same label and the same hint to click.
  const status = vm.status === ConnectStatus.kicked ? ConnectStatus.disconnected : vm.status;
  const connected = status === ConnectStatus.connected;
  const { grade, bars } = connectionQuality(status, vm.latency);
  const name = t(`base.connectionStatus.${status}`);
  const waitingLabel = status === ConnectStatus.connecting ? t('base.connectionStatus.connectingDots') : name;

  // The label for screen readers stays the status, even while the visible text is a latency such
  // as 42ms.
  const indicator = {
    className: classNames(
      'vz-connection',
      `vz-connection--${grade}`,
      `vz-connection--${status}`,
      compact && 'vz-connection--compact',
    ),
    'aria-label': name,
    children: (
      <>
        <SignalBars lit={bars} size={compact ? 12 : 14} />
        {vm.latency === undefined ? waitingLabel : `${vm.latency}ms`}
      </>
    ),
  };

  return (
    // The tooltip hangs on an element, and that is exchanged when the connection comes or goes.
    <Tooltip key={String(connected)} placement="bottom" delay={0} content={<Details vm={vm} status={status} />}>
      {connected ? (
        <span role="img" {...indicator} />
      ) : (
        <button type="button" onClick={() => vm.reconnect()} {...indicator} />
      )}
    </Tooltip>
  );
}

/** The form for a row of header actions. */
export function NavSignalBadge() {
  return <ConnectionStatus compact />;
}

/**
 * Bars light up from the shortest: with 2 lit, those at index 0 and 1 take the text colour and the
 * third the border colour.
 */
function SignalBars({ lit, size }: { lit: number; size: number }) {
  return (
    <svg className="vz-connection__bars" width={size} height={size} viewBox="0 0 16 16" aria-hidden="true">
      {BARS.map((bar, index) => (
        <rect
          key={bar.x}
          {...bar}
          width={3}
          rx={0.5}
          fill={index < lit ? 'currentColor' : 'var(--vz-border-default)'}
        />
      ))}
    </svg>
  );
}

/**
 * Takes the status separately because the view model's own may still be kicked. The duration is
 * worked out while drawing, so it moves on only when this is drawn again.
 */
function Details({ vm: { latency, connectedSince }, status }: { vm: ConnectionStatusVM; status: ShownStatus }) {
  const { t } = useI18n();
  return (
    <>
      <p>{t('base.connectionStatus.statusLabel') + t(`base.connectionStatus.${status}`)}</p>
      {latency !== undefined && <p>{`${t('base.connectionStatus.latencyLabel')}${latency}ms`}</p>}
      {connectedSince !== undefined && (
        <p>{t('base.connectionStatus.connectedForLabel') + connectedForText(Date.now() - connectedSince)}</p>
      )}
      {status === ConnectStatus.disconnected && (
        <b className="vz-connection__hint">{t('base.connectionStatus.clickReconnect')}</b>
      )}
    </>
  );
}
