import { ZERuv } from '@/framework/app/ZERuv';
import { toast } from '@/framework/controls/toast';
import { getShellDocumentUrl, isShellDocument } from '@/framework/desktop/shellDocument';
import { loadPage } from '@/framework/navigation/loadPage';
import { safeSessionStorage } from '@/framework/session/safeStorage';
import { ProviderListener } from '@/framework/viewModel/providerListener';
import { checkSpaceAndLogin, STANDALONE_RETURN_KEY } from '../enterClient';
import { applyLoginResp, parseLoginResp } from '../loginResponse';
import { OidcBindHttpError } from '../oidc/httpClient';
import { clearPendingOidcLogin, getPendingOidcLogin } from '../oidc/pendingLogin';
import { getPendingInviteCode } from '../pendingInvite';
import { loginT } from '../texts/loginT';
import { clearBindEntry } from './bindEntry';
import { type BindStep, mapBindError } from './bindErrors';
import { type BindInfo, type BindMethod, deadEndOf } from './bindInfo';
import { type BindLink, belongsToSignOn, parseBindEntryParams, postLoginReturnTo } from './bindLink';
import { BindService } from './bindService';

export const OTP_LENGTH = 6;
const LEAVE_DELAY_MS = 200;
const ALREADY_VERIFIED = 409;

type BindState =
  'loading_info' | 'fatal' | 'choose_method' | 'verify_password' | 'verify_otp' | 'confirming' | 'creating' | 'success';

/** Links an identity that the service does not know yet to an account: a proven one, or a new one. */
export class BindVM extends ProviderListener {
  state: BindState = 'loading_info';
  info: BindInfo | undefined;
  /** The running request. Nothing else may happen meanwhile, so its answer finds the form that asked. */
  busy: 'sending' | 'verifying' | undefined;

  readonly #search: string;
  readonly #connect: (link: BindLink) => BindService;
  #started = false;
  /** Held only while the link is of use. */
  #service: BindService | undefined;
  #returnTo = '/';
  /** Asked for anew each time, since the user may change the language. */
  #reason: () => string = () => '';

  constructor(search: string, connect = (link: BindLink) => new BindService(link)) {
    super();
    this.#search = search;
    this.#connect = connect;
  }

  /** Why the page has ended, or what went wrong with the form's last try. */
  get error(): string {
    return this.#reason();
  }

  override didMount(): void {
    if (this.#started) return;
    this.#started = true;
    const link = parseBindEntryParams(this.#search);
    if (link && belongsToSignOn(link, getPendingOidcLogin())) void this.#loadInfo(link);
    else this.#end(() => loginT('bind.invalidLink'));
  }

  async chooseMethod(method: BindMethod): Promise<void> {
    if (this.state !== 'choose_method') return;
    this.#enter(method === 'password' ? 'verify_password' : 'verify_otp');
    if (method === 'sms_otp') await this.#sendOtp('bind.otp.sent');
  }

  async resendOtp(): Promise<void> {
    if (this.state === 'verify_otp') await this.#sendOtp('bind.otp.resent');
  }

  async submitPassword(account: string, password: string): Promise<void> {
    if (this.state !== 'verify_password') return;
    if (!account || !password) this.#enter(this.state, () => loginT('bind.validation.accountPasswordRequired'));
    else await this.#verify('verify_password', (service) => service.verifyBindPassword(account, password));
  }

  async submitOtp(code: string): Promise<void> {
    if (this.state !== 'verify_otp') return;
    if (code.length < OTP_LENGTH) this.#enter(this.state, () => loginT('bind.validation.otpRequired'));
    else await this.#verify('verify_otp_check', (service) => service.checkBindOtp(code));
  }

  async createAccount(): Promise<void> {
    if (this.state === 'choose_method') await this.#complete('create');
  }

  back(): void {
    if (!this.busy) this.#enter('choose_method');
  }

  backToLogin(): void {
    // With the record still there, the login page would wait for a sign-on that has ended.
    this.#forgetLink();
    const invite = getPendingInviteCode();
    leaveFor('/login', invite && `?${new URLSearchParams({ invite, action: 'login' })}`);
  }

  async #loadInfo(link: BindLink): Promise<void> {
    this.#service = this.#connect(link);
    this.#returnTo = postLoginReturnTo(link.returnTo);
    try {
      const info = await this.#service.fetchBindInfo();
      this.info = info;
      if (deadEndOf(info)) this.#end(() => deadEndOf(info) ?? '');
      else this.#enter('choose_method');
    } catch (error) {
      this.#end(() => mapBindError('info', error).text);
    }
  }

  async #sendOtp(success: 'bind.otp.sent' | 'bind.otp.resent'): Promise<void> {
    if (await this.#ask('verify_otp_send', (service) => service.sendBindOtp())) toast.success(loginT(success));
  }

  async #verify(step: BindStep, check: (service: BindService) => Promise<void>): Promise<void> {
    const verified = await this.#ask(step, (service) =>
      check(service).catch((error: unknown) => {
        if (!(error instanceof OidcBindHttpError && error.status === ALREADY_VERIFIED)) throw error;
      }),
    );
    if (verified) await this.#complete('confirm');
  }

  /** Runs a form's request and shows its failure. True when it went through. */
  async #ask(step: BindStep, request: (service: BindService) => Promise<void>): Promise<boolean> {
    if (this.busy || !this.#service) return false;
    this.busy = step === 'verify_otp_send' ? 'sending' : 'verifying';
    this.#enter(this.state);
    try {
      await request(this.#service);
      return true;
    } catch (error) {
      const { terminal } = mapBindError(step, error);
      this.#enter(terminal ? 'fatal' : this.state, () => mapBindError(step, error).text);
      return false;
    } finally {
      this.busy = undefined;
      this.notifyListener();
    }
  }

  async #complete(step: 'confirm' | 'create'): Promise<void> {
    const service = this.#service;
    if (!service) return;
    this.#enter(step === 'confirm' ? 'confirming' : 'creating');
    try {
      const response = await (step === 'confirm' ? service.confirmBind() : service.createBind());
      applyLoginResp(parseLoginResp(response), service.providerId);
    } catch (error) {
      this.#end(() => mapBindError(step, error).text);
      return;
    }
    this.#forgetLink();
    this.#enter('success');
    void this.#goOn();
  }

  /** An invitation or a link that the user came for is the root gate's business: it moves the window on. */
  async #goOn(): Promise<void> {
    if (getPendingInviteCode() || safeSessionStorage.getItem(STANDALONE_RETURN_KEY)) {
      ZERuv.route.syncPath('/', 'replace');
      if (!(await checkSpaceAndLogin())) leaveFor(this.#returnTo);
    } else {
      setTimeout(() => leaveFor(this.#returnTo), LEAVE_DELAY_MS);
    }
  }

  #forgetLink(): void {
    this.#service = undefined;
    clearPendingOidcLogin();
    clearBindEntry();
  }

  #end(reason: () => string): void {
    this.#enter('fatal', reason);
  }

  #enter(state: BindState, reason = () => ''): void {
    this.state = state;
    this.#reason = reason;
    this.notifyListener();
  }
}

/** The shell has one document, which finds its own way once it is loaded again. */
function leaveFor(path: string, query = ''): void {
  loadPage(isShellDocument() ? getShellDocumentUrl(query) : path + query, 'replace');
}
