import { ApiFailure } from '@/framework/rest/normalizeApiError';
import type { LoginRequests, QrSessionReply, QrStatusReply } from '../loginRequests';
import { LoginStatus } from '../loginTypes';
import { pause } from '../pause';

const EXPIRE_MAX_TRY_COUNT = 5;
const MAX_POLL_FAILURES = 10;
const POLL_RETRY_MS = 2000;
/** The service holds a status request open until something happens. One that does not must not be flooded. */
const MIN_POLL_INTERVAL_MS = 1000;

interface Collaborators {
  requests: Pick<LoginRequests, 'requestUUID' | 'pullLoginStatus'>;
  /** Signs in with the code of the phone's confirmation. */
  redeem(authCode: string): Promise<void>;
  notify(): void;
}

/** Sign-in with the phone: shows a code, follows what the phone does with it, and renews it while someone may look. */
export class QrLogin {
  loginStatus: LoginStatus = LoginStatus.getUUID;
  qrcodeLoading = false;
  qrcode: string | undefined;
  /** Who has scanned the code. */
  uid: string | undefined;
  /** False once the code is stale and only the user can ask for another. */
  autoRefresh = true;

  readonly #with: Collaborators;
  #run: AbortController | undefined;
  #nextPollAt = 0;

  constructor(collaborators: Collaborators) {
    this.#with = collaborators;
  }

  showAvatar(): boolean {
    return this.loginStatus === LoginStatus.scanned && Boolean(this.uid);
  }

  /** Starts over with a fresh code. Whatever was under way ends, so there is never more than one polling. */
  reStartAdvance(): void {
    this.resetQRCodeState();
    this.autoRefresh = true;
    this.#run = new AbortController();
    void this.#advance(this.#run.signal);
  }

  resetQRCodeState(): void {
    this.#run?.abort();
    this.qrcode = undefined;
    this.qrcodeLoading = false;
  }

  async #advance(signal: AbortSignal): Promise<void> {
    let expiries = 0;
    while (expiries <= EXPIRE_MAX_TRY_COUNT) {
      const session = await this.#requestCode(signal);
      if (!session) break;
      const outcome = await this.#follow(session, signal);
      if (signal.aborted) return;

      if (outcome.status === LoginStatus.expired) {
        expiries++;
      } else if (outcome.status === LoginStatus.authed && outcome.auth_code) {
        if (await this.#redeem(outcome.auth_code)) return;
        break;
      } else if (outcome.status === LoginStatus.authed) {
        console.warn('[login] scan-login status=authed without auth_code; poll_secret was not accepted, re-minting QR');
      } else if (outcome.status !== LoginStatus.getUUID) {
        // A status that this client does not know, such as a refusal on the phone: the code is of no more use.
        break;
      }
    }
    if (signal.aborted) return;
    this.autoRefresh = false;
    this.#with.notify();
  }

  async #requestCode(signal: AbortSignal): Promise<QrSessionReply | undefined> {
    this.loginStatus = LoginStatus.getUUID;
    this.qrcodeLoading = true;
    this.#with.notify();

    const session = await this.#with.requests.requestUUID(signal).catch(() => undefined);
    if (signal.aborted) return undefined;
    this.qrcodeLoading = false;
    this.qrcode = session?.qrcode;
    if (session) this.loginStatus = LoginStatus.waitScan;
    this.#with.notify();
    return session;
  }

  /** Polls until the code has served its purpose. After too many failures in a row it asks for a new one. */
  async #follow(session: QrSessionReply, signal: AbortSignal): Promise<QrStatusReply> {
    let failures = 0;
    while (failures < MAX_POLL_FAILURES) {
      await pause(failures > 0 ? POLL_RETRY_MS : this.#nextPollAt - performance.now(), signal);
      if (signal.aborted) break;
      this.#nextPollAt = performance.now() + MIN_POLL_INTERVAL_MS;
      const reply = await this.#with.requests.pullLoginStatus(session, signal).catch(() => undefined);
      if (signal.aborted) break;
      failures = reply ? 0 : failures + 1;
      if (!reply) continue;

      this.loginStatus = reply.status;
      this.uid = reply.uid;
      this.#with.notify();
      if (reply.status !== LoginStatus.waitScan && reply.status !== LoginStatus.scanned) return reply;
    }
    return { status: LoginStatus.getUUID };
  }

  async #redeem(authCode: string): Promise<boolean> {
    try {
      await this.#with.redeem(authCode);
      return true;
    } catch (error) {
      // Not the whole failure: the one-time code must stay out of the log.
      const { status, code } = error instanceof ApiFailure ? error : {};
      console.error('Login failed:', { status, code, message: error instanceof Error ? error.message : undefined });
      return false;
    }
  }
}
