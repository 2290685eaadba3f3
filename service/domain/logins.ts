import type { Service } from '../service';
import { nextNumber, rowKey, table } from '../store/table';
import { randomId, sha256 } from './secrets';
import { realNameFields, type User } from './users';

export interface Login {
  /** The hash of the token: the token itself is kept nowhere. */
  id: string;
  uid: string;
  deviceFlag: number;
}

export interface Device {
  deviceId: string;
  name: string;
  model: string;
}

const logins = table<Login>('logins');
const devices = table<Device & { id: number }>('devices');

/** The last step of every way to sign in. Returns the login response. Earlier logins stay valid. */
export function startLogin(service: Service, user: User, deviceFlag: number, device?: Device) {
  const token = randomId();
  const id = sha256(token);
  logins(service).set(id, { id, uid: user.uid, deviceFlag });
  if (device) {
    const number = findDevice(service, user.uid, device.deviceId)?.id ?? nextNumber(service, 'device');
    devices(service).set(rowKey(user.uid, device.deviceId), { ...device, id: number });
  }
  return {
    uid: user.uid,
    token,
    app_id: 'zuno',
    short_no: user.shortNo,
    name: user.name,
    sex: user.sex,
    language: user.language,
    ...realNameFields(user),
  };
}

export function findLogin(service: Service, token: string): Login | undefined {
  return findLoginById(service, sha256(token));
}

export function findLoginById(service: Service, id: string): Login | undefined {
  return logins(service).get(id);
}

export function hasLogin(service: Service, uid: string): boolean {
  return [...logins(service).values()].some((login) => login.uid === uid);
}

/** Revokes the tokens of the matching logins and kicks their connections. */
export function endLogins(service: Service, matches: (login: Login) => boolean): void {
  for (const login of [...logins(service).values()].filter(matches)) {
    logins(service).delete(login.id);
    service.connections.kick(login);
  }
}

export function findDevice(service: Service, uid: string, deviceId: string) {
  return devices(service).get(rowKey(uid, deviceId));
}
