import type { Service } from '../service';

/**
 * Declares a table of JSON rows, beside the rules that own it. Rows are changed in place; the table is saved
 * with the data folder and emptied by a reset without further ado.
 */
export function table<Row>(name: string, { saved = true } = {}): (service: Service) => Map<string, Row> {
  return (service) => service.store.table(name, saved) as Map<string, Row>;
}

/** The key of a row that belongs to several things at once, such as a user and a channel. */
export function rowKey(...parts: (string | number)[]): string {
  return JSON.stringify(parts);
}

const counters = table<number>('counters');

/** The next number of a named series, from 1: ids and the versions from which clients sync. */
export function nextNumber(service: Service, series: string): number {
  const next = (counters(service).get(series) ?? 0) + 1;
  counters(service).set(series, next);
  return next;
}
