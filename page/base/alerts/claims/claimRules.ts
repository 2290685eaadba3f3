// A claim says who may alert a message. Every store applies these rules, each to one record and without interruption.

export type ClaimState = 'pending' | 'suppressed' | 'alerted';

/** Times are milliseconds since the epoch. */
export interface Claim {
  state: ClaimState;
  /** A pending claim can't be committed earlier. */
  readyAt: number;
}

export interface AlertClaimRecord extends Partial<Claim> {
  key: string;
  expiresAt: number;
}

export interface ClaimStore {
  /** The claim that exists, else a new pending one. */
  prepare(key: string, readyAt: number, now: number): Promise<Claim>;
  /** False when a window has alerted already. */
  suppress(key: string, now: number): Promise<boolean>;
  /** True for the one caller who may alert. */
  commit(key: string, now: number): Promise<boolean>;
}

export interface ClaimStoreOptions {
  ttlMs?: number;
  maxRecords?: number;
}

const DEFAULT_CLAIM_TTL_MS = 86_400_000;
const DEFAULT_MAX_CLAIM_RECORDS = 10_000;

export type Decision<Result> = (held: AlertClaimRecord | undefined) => { result: Result; write?: AlertClaimRecord };

export function atLeast(minimum: number, value: number | undefined, byDefault: number): number {
  return value !== undefined && Number.isFinite(value) ? Math.max(value, minimum) : byDefault;
}

function claimOf(record: AlertClaimRecord | undefined, now: number): Claim | undefined {
  if (!record || record.expiresAt <= now) return undefined;
  return { state: record.state ?? 'alerted', readyAt: record.readyAt ?? 0 };
}

/** A store that keeps the records itself. */
export abstract class RecordClaimStore implements ClaimStore {
  readonly #ttlMs: number;
  protected readonly maxRecords: number;

  constructor({ ttlMs, maxRecords }: ClaimStoreOptions = {}) {
    this.#ttlMs = atLeast(1, ttlMs, DEFAULT_CLAIM_TTL_MS);
    this.maxRecords = Math.floor(atLeast(1, maxRecords, DEFAULT_MAX_CLAIM_RECORDS));
  }

  prepare(key: string, readyAt: number, now: number): Promise<Claim> {
    return this.transact(key, now, (held) => {
      const existing = claimOf(held, now);
      const pending: Claim = { state: 'pending', readyAt };
      return existing ? { result: existing } : { result: pending, write: this.#record(key, pending, now) };
    });
  }

  suppress(key: string, now: number): Promise<boolean> {
    return this.#settle(key, 'suppressed', now, (claim) => claim?.state !== 'alerted');
  }

  commit(key: string, now: number): Promise<boolean> {
    return this.#settle(key, 'alerted', now, (claim) => claim?.state === 'pending' && claim.readyAt <= now);
  }

  /** Reads the key's record, decides and writes as one step. After a write it makes room, never at that key's cost. */
  protected abstract transact<Result>(key: string, now: number, decide: Decision<Result>): Promise<Result>;

  #settle(key: string, state: ClaimState, now: number, allows: (claim: Claim | undefined) => boolean) {
    return this.transact(key, now, (held) =>
      allows(claimOf(held, now))
        ? { result: true, write: this.#record(key, { state, readyAt: now }, now) }
        : { result: false },
    );
  }

  #record(key: string, claim: Claim, now: number): AlertClaimRecord {
    return { key, ...claim, expiresAt: Math.max(now + this.#ttlMs, claim.readyAt + 1) };
  }
}
