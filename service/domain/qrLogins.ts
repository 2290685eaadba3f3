import { EventEmitter, once } from 'node:events';
import type { Service } from '../service';
import { expiringTable } from '../store/expiringTable';
import { type Device, startLogin } from './logins';
import { invalid } from './Refusal';
import { isSameSecret, randomId, sign } from './secrets';
import { getUser } from './users';

type QrStatus = 'waitScan' | 'scanned' | 'authed';

interface QrLogin {
  status: QrStatus;
  /** What the window was last told. A status request waits only while that still holds. */
  told: QrStatus;
  uid?: string;
  device?: Device;
}

/** Well below the client's time-out. */
const LONG_POLL_MS = 10_000;
const QR_PREFIX = 'zuno-login:';

const qrLogins = expiringTable<QrLogin>('qrLogins', 2 * 60_000);
/** Emits a code's uuid when the phone has done something with it. */
const changes = new EventEmitter();

// Anyone who sees the code knows its uuid. These two are known only to the window that asked for it.
const pollSecretOf = (service: Service, uuid: string) => sign(service, 'qr-poll', uuid);
const authCodeOf = (service: Service, uuid: string) => `${uuid}-${sign(service, 'qr-auth', uuid)}`;

export function startQrLogin(service: Service, device: Device | undefined) {
  const uuid = randomId();
  qrLogins.add(service, uuid, { status: 'waitScan', told: 'waitScan', device });
  return { uuid, poll_secret: pollSecretOf(service, uuid), qrcode: QR_PREFIX + uuid };
}

/** Answers as soon as there is news, and otherwise after a while. */
export async function qrLoginStatus(service: Service, uuid: string, pollSecret: string, hangUp: AbortSignal) {
  const before = qrLogins.find(service, uuid);
  if (before && before.status === before.told && before.status !== 'authed') await nextChange(uuid, hangUp);

  const login = qrLogins.find(service, uuid);
  if (!login) return { status: 'expired' };
  if (!isSameSecret(pollSecret, pollSecretOf(service, uuid))) return { status: login.status };
  login.told = login.status;
  const authCode = login.status === 'authed' ? authCodeOf(service, uuid) : undefined;
  return { status: login.status, uid: login.uid, auth_code: authCode };
}

async function nextChange(uuid: string, hangUp: AbortSignal): Promise<void> {
  const patience = new AbortController();
  const timer = setTimeout(() => patience.abort(), LONG_POLL_MS).unref();
  await once(changes, uuid, { signal: AbortSignal.any([hangUp, patience.signal]) }).catch(() => {});
  clearTimeout(timer);
}

export function redeemQrLogin(service: Service, authCode: string, deviceFlag: number) {
  const [uuid = ''] = authCode.split('-');
  const login = qrLogins.find(service, uuid);
  if (login?.status !== 'authed' || !login.uid || !isSameSecret(authCode, authCodeOf(service, uuid))) {
    throw invalid('auth_code');
  }
  qrLogins.rows(service).delete(uuid);
  return startLogin(service, getUser(service, login.uid), deviceFlag, login.device);
}

/** Does what a user's phone would do with a code, by default with the newest one. */
export function playPhone(service: Service, action: string, uid: string, qrcode?: string): void {
  const uuid = qrcode?.replace(QR_PREFIX, '') ?? [...qrLogins.rows(service).keys()].at(-1) ?? '';
  const login = qrLogins.find(service, uuid);
  if (!login) throw invalid('qrcode');

  if (action === 'expire') {
    qrLogins.rows(service).delete(uuid);
  } else if (action === 'scan' || action === 'confirm') {
    login.uid = getUser(service, uid).uid;
    login.status = action === 'scan' ? 'scanned' : 'authed';
  } else {
    throw invalid('action');
  }
  changes.emit(uuid);
}
