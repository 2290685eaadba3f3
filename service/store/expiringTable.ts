import type { Service } from '../service';
import { table } from './table';

type Expiring<Row> = Row & { expiresAt: number };

/**
 * A table of what a sign-in leaves on its way. Anyone can start one, so its rows go when their time is up; they
 * hold codes that open accounts, so they stay out of the data folder.
 */
export function expiringTable<Row>(name: string, lifetimeMs: number) {
  const rows = table<Expiring<Row>>(name, { saved: false });
  return {
    rows,

    add(service: Service, key: string, row: Row): void {
      for (const [oldKey, old] of rows(service)) if (old.expiresAt <= Date.now()) rows(service).delete(oldKey);
      rows(service).set(key, { ...row, expiresAt: Date.now() + lifetimeMs });
    },

    find(service: Service, key: string): Expiring<Row> | undefined {
      const row = rows(service).get(key);
      return row && row.expiresAt > Date.now() ? row : undefined;
    },
  };
}
