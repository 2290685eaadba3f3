import { MessageReasonCode, type ServerFrame } from '@/imClient/frames';

/** One socket whose token was accepted. */
export interface Connection {
  login: { id: string; uid: string };
  send(frame: ServerFrame): void;
  close(): void;
}

/** Who is connected now. A user has one connection for each open window. */
export class Connections {
  readonly #byUid = new Map<string, Set<Connection>>();

  add(connection: Connection): void {
    const { uid } = connection.login;
    this.#byUid.set(uid, (this.#byUid.get(uid) ?? new Set<Connection>()).add(connection));
  }

  /** False if it was gone already. */
  remove(connection: Connection): boolean {
    return this.#byUid.get(connection.login.uid)?.delete(connection) ?? false;
  }

  of(uid: string): Connection[] {
    return [...(this.#byUid.get(uid) ?? [])];
  }

  isOnline(uid: string): boolean {
    return Boolean(this.#byUid.get(uid)?.size);
  }

  kick(login: Connection['login']): void {
    for (const connection of this.of(login.uid)) {
      if (connection.login.id !== login.id) continue;
      connection.send({ t: 'kick', reasonCode: MessageReasonCode.reasonConnectKick });
      connection.close();
    }
  }

  clear(): void {
    this.#byUid.clear();
  }
}
