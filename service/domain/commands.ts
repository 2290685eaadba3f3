import type { CommandFrame, JsonObject } from '@/imClient/frames';
import type { Service } from '../service';
import type { Login } from './logins';
import { channelFields, peopleIn, type Room } from './rooms';
import { nowInSeconds } from './time';

type FrameFields = Pick<CommandFrame, 'channel_id' | 'channel_type' | 'from_uid'>;

/** Sends a command to every connection of these users. Whoever is offline catches up through the REST interface. */
export function command(
  service: Service,
  uids: string[],
  cmd: string,
  param: JsonObject = {},
  fields: FrameFields = {},
): void {
  const frame: CommandFrame = { t: 'command', cmd, param, timestamp: nowInSeconds(), ...fields };
  for (const uid of new Set(uids)) {
    for (const connection of service.connections.of(uid)) connection.send(frame);
  }
}

/** A request doesn't say which window made it, so where several share its login, all of them hear of the change. */
export function commandToOtherWindows(service: Service, login: Login, cmd: string): void {
  const connections = service.connections.of(login.uid);
  const own = connections.filter((connection) => connection.login.id === login.id);
  const cause = own.length === 1 ? own[0] : undefined;
  for (const connection of connections) {
    if (connection !== cause) connection.send({ t: 'command', cmd, param: {}, timestamp: nowInSeconds() });
  }
}

/** A command about a room, to all in it or to some. Each gets the channel as they name it, in frame and parameters. */
export function roomCommand(
  service: Service,
  room: Room,
  cmd: string,
  { to = peopleIn(room), from, param }: { to?: string[]; from?: string; param?: JsonObject } = {},
): void {
  for (const uid of to) {
    const channel = channelFields(room, uid);
    command(service, [uid], cmd, { ...channel, ...param }, { ...channel, from_uid: from });
  }
}
