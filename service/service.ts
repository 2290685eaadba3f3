import type { EventEmitter } from 'node:events';
import type { Connections } from './im/Connections';
import type { StoredMessage } from './store/MessageLog';
import type { Store } from './store/Store';

/** All that the rules of the service work on. Every domain function takes it first. */
export interface Service {
  store: Store;
  connections: Connections;
  /** How outside services hear of the chat. `sent`: somebody has sent this, as opposed to seeded data and notices. */
  events: EventEmitter<{ sent: [message: StoredMessage] }>;
  log(line: string): void;
}
