import type { Connections } from './im/Connections';
import type { Store } from './store/Store';

/** All that the rules of the service work on. Every domain function takes it first. */
export interface Service {
  store: Store;
  connections: Connections;
  log(line: string): void;
}
