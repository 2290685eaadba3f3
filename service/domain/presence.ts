/*
 * Turns the coming and going of connections into one online state per user, and tells the contacts
 * only when the first connection arrives or the last one goes.
 */
import type { Connection } from '../im/Connections';
import type { Service } from '../service';
import { command } from './commands';
import { contactsOf } from './relations';
import { nowInSeconds } from './time';
import { users } from './users';

export function goOnline(service: Service, connection: Connection): void {
  const { uid } = connection.login;
  // Has to be asked before `add`, or the new connection itself would count.
  const wasOnline = service.connections.isOnline(uid);
  service.connections.add(connection);
  if (!wasOnline) command(service, contactsOf(service, uid), 'onlineStatus', { uid, online: 1 });
}

export function goOffline(service: Service, connection: Connection): void {
  const { uid } = connection.login;
  // While another connection remains, nothing is announced.
  if (!service.connections.remove(connection) || service.connections.isOnline(uid)) return;
  const user = users(service).get(uid);
  if (user) user.lastOffline = nowInSeconds();
  service.store.saveSoon();
  command(service, contactsOf(service, uid), 'onlineStatus', { uid, online: 0 });
}
