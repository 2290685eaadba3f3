import { readStoredJson, safeLocalStorage } from '@/framework/session/safeStorage';
import { isJsonObject } from '@/imClient/frames';
import { transcriptionForm, type Utterance } from './utterance';

const STORAGE_KEY = 'pelmark_local_model_config';
const DEFAULT_ENDPOINT = 'http://localhost:8787';

const REACHABLE_FOR_MS = 30_000;
const FIRST_BACK_OFF_MS = 5000;
const LONGEST_BACK_OFF_MS = 60_000;
const INCAPABLE_FOR_MS = 300_000;
/** Something listens there, but it is no recogniser. */
const INCAPABLE_STATUSES = [404, 405, 501];

export interface LocalModelConfig {
  endpoint: string;
  probeUrl: string;
  transcribeUrl: string;
  probeTimeoutMs: number;
  requestTimeoutMs: number;
  enabled: boolean;
  preferLocal: boolean;
}

/** What is known of the server. A new configuration begins a new record, so late answers go into the old one. */
interface Knowledge {
  status: 'unknown' | 'available' | 'unavailable';
  probedAt: number;
  failures: number;
  incapableUntil: number;
  probing?: Promise<void>;
}

const nothingKnown = (): Knowledge => ({ status: 'unknown', probedAt: 0, failures: 0, incapableUntil: 0 });

/** A plain request that gives up in time. The token is none of this server's business. */
export function fetchWithin(timeoutMs: number, address: string, init: RequestInit): Promise<Response> {
  // The platform takes whole numbers only, and a timer overflows beyond this one.
  const deadline = AbortSignal.timeout(Math.min(Math.ceil(timeoutMs), 2 ** 31 - 1));
  return fetch(address, { ...init, signal: init.signal ? AbortSignal.any([init.signal, deadline]) : deadline });
}

/** A recognition server on the user's own machine. Nothing here fails: without a result the service is asked. */
export class LocalModelService {
  static readonly shared = new LocalModelService();

  #config: LocalModelConfig = {
    ...addressesAt(DEFAULT_ENDPOINT),
    probeTimeoutMs: 2000,
    requestTimeoutMs: 30_000,
    enabled: false,
    preferLocal: true,
  };
  #known = nothingKnown();

  get config(): Readonly<LocalModelConfig> {
    return this.#config;
  }

  get isInUse(): boolean {
    return this.#config.enabled && this.#config.preferLocal;
  }

  loadConfig(): void {
    const stored = readStoredJson(safeLocalStorage, STORAGE_KEY);
    if (isJsonObject(stored)) this.#config = merge(this.#config, { endpoint: this.#config.endpoint, ...stored });
  }

  updateConfig(changes: Partial<LocalModelConfig>): void {
    this.#config = merge(this.#config, changes);
    this.#known = nothingKnown();
    safeLocalStorage.setItem(STORAGE_KEY, JSON.stringify(this.#config));
  }

  /** Whether a recording is worth sending. The answer is remembered, a negative one longer each time. */
  async probe(): Promise<boolean> {
    if (!this.isInUse) return false;
    const known = this.#known;
    if (known.status === 'unknown' || Date.now() - known.probedAt >= lifetimeAfter(known.failures)) {
      known.probing ??= this.#ask(known);
      await known.probing;
    }
    return this.#known.status === 'available' && Date.now() >= this.#known.incapableUntil;
  }

  forceProbe(): Promise<boolean> {
    this.#known = { ...this.#known, status: 'unknown', probing: undefined };
    return this.probe();
  }

  async transcribe(utterance: Utterance, signal?: AbortSignal): Promise<{ text: string; m: string } | undefined> {
    if (!(await this.probe())) return undefined;
    const known = this.#known;
    const { requestTimeoutMs, transcribeUrl } = this.#config;
    try {
      const request = { method: 'POST', body: transcriptionForm(utterance), signal };
      const response = await fetchWithin(requestTimeoutMs, transcribeUrl, request);
      if (response.ok) return resultOf(await response.json());
      if (INCAPABLE_STATUSES.includes(response.status)) known.incapableUntil = Date.now() + INCAPABLE_FOR_MS;
      else known.status = 'unknown';
    } catch {
      known.status = 'unknown';
    }
    return undefined;
  }

  /** Any answer will do, a redirect or an error too. */
  async #ask(known: Knowledge): Promise<void> {
    const { probeTimeoutMs, probeUrl } = this.#config;
    const isReachable = await fetchWithin(probeTimeoutMs, probeUrl, { redirect: 'manual' }).then(
      () => true,
      () => false,
    );
    known.status = isReachable ? 'available' : 'unavailable';
    known.failures = isReachable ? 0 : known.failures + 1;
    known.probedAt = Date.now();
    known.probing = undefined;
  }
}

function lifetimeAfter(failures: number): number {
  return failures === 0 ? REACHABLE_FOR_MS : Math.min(FIRST_BACK_OFF_MS * 2 ** (failures - 1), LONGEST_BACK_OFF_MS);
}

function resultOf(body: unknown): { text: string; m: string } | undefined {
  if (!isJsonObject(body) || body.status !== 200 || typeof body.text !== 'string' || !body.text) return undefined;
  return { text: body.text, m: typeof body.m === 'string' ? body.m : 'local' };
}

/** An endpoint brings its two addresses with it, unless they are given too. */
function merge(config: LocalModelConfig, changes: Partial<LocalModelConfig>): LocalModelConfig {
  const { endpoint, probeUrl, transcribeUrl } = changes.endpoint ? addressesAt(changes.endpoint) : config;
  return {
    ...config,
    ...changes,
    endpoint,
    probeUrl: changes.probeUrl || probeUrl,
    transcribeUrl: changes.transcribeUrl || transcribeUrl,
  };
}

function addressesAt(address: string) {
  const endpoint = normalizeEndpoint(address);
  return { endpoint, probeUrl: `${endpoint}/`, transcribeUrl: `${endpoint}/v1/voice/transcribe` };
}

function normalizeEndpoint(address: string): string {
  const url = URL.parse(address);
  return url ? url.origin + url.pathname.replace(/\/+$/, '').replace(/\/v1$/, '') : address.replace(/\/+$/, '');
}
