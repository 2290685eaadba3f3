import { ZERuv } from '@/framework/app/ZERuv';
import { beginDeed } from '@/framework/controls/deed';
import { toast } from '@/framework/controls/toast';
import { SESSION_ENDED_KEY } from '@/framework/session/ownership';
import { safeSessionStorage } from '@/framework/session/safeStorage';
import { ProviderListener } from '@/framework/viewModel/providerListener';
import type { SpaceInviteInfo } from '@/im/spaces/spaceRecords';
import { isInviteCode } from '@/spaces/inviteRules';
import { putInAddress, removeFromAddress } from './addressQuery';
import { Countdown } from './countdown';
import { checkSpaceAndLogin } from './enterClient';
import {
  checkAccountForm,
  checkRegisterForm,
  checkResetForm,
  emptyLoginForm,
  isValidEmail,
  type LoginForm,
} from './formRules';
import { EmailCodeType, LoginRequests } from './loginRequests';
import { applyLoginResp } from './loginResponse';
import { LoginType } from './loginTypes';
import { OidcLoginFlow } from './oidc/oidcLoginFlow';
import { getPendingOidcLogin } from './oidc/pendingLogin';
import { getSSOProviders } from './oidc/providers';
import { clearPendingInviteCode, getPendingInviteCode, savePendingInviteCode } from './pendingInvite';
import { QrLogin } from './qr/qrLogin';
import { failureText } from './serverErrors';
import { loginT } from './texts/loginT';

/** The forms are one deed: whoever goes on with another has read why the last one failed. Each gives its own words. */
const beginLogin = () => beginDeed('base.api.error.unknown', 'login');

type BusyFlag = 'loginLoading' | 'registerLoading' | 'forgetLoading' | 'registerCodeSending' | 'emailCodeSending';

/** The login page: its mode, its forms and their requests. QR sign-in and single sign-on have classes of their own. */
export class LoginVM extends ProviderListener {
  /** The inputs own their text. This is a copy, which is never written back into them. */
  form = emptyLoginForm();
  inviteInfo: SpaceInviteInfo | undefined;
  /** The user didn't sign out, and may wonder why this page is here. */
  readonly hasSessionEnded = safeSessionStorage.getItem(SESSION_ENDED_KEY) !== null;
  /** Whoever signs in then is out again with the next page. A browser that stores anything has done so at the start. */
  readonly storesNothing = safeSessionStorage.keys().length === 0;

  loginLoading = false;
  registerLoading = false;
  forgetLoading = false;
  registerCodeSending = false;
  emailCodeSending = false;
  /** How often a password was reset here. What stands in the sign-in form is then an old one. */
  resets = 0;
  /** The session is stored and the page is about to give way. */
  entering = false;

  readonly registerCodeCountdown = new Countdown(() => this.notifyListener());
  readonly emailCodeCountdown = new Countdown(() => this.notifyListener());
  readonly qr: QrLogin;
  readonly oidc = new OidcLoginFlow({
    loginSuccess: (response, provider) => this.loginSuccess(response, provider),
    notify: () => this.notifyListener(),
  });

  readonly #requests: LoginRequests;
  #loginType: LoginType = LoginType.phone;
  #mounted = false;
  #hasReadAddress = false;
  #subscriptions: (() => void)[] = [];

  constructor(requests = new LoginRequests()) {
    super();
    this.#requests = requests;
    this.qr = new QrLogin({
      requests,
      redeem: async (authCode) => this.loginSuccess(await requests.requestLogin(authCode)),
      notify: () => this.notifyListener(),
    });
  }

  get loginType(): LoginType {
    return this.#loginType;
  }

  set loginType(mode: LoginType) {
    this.#loginType = mode;
    beginLogin();
    if (mode === LoginType.qrcode) this.qr.reStartAdvance();
    else this.qr.resetQRCodeState();
    this.notifyListener();
  }

  override didMount(): void {
    this.#mounted = true;
    const redraw = () => this.notifyListener();
    this.#subscriptions = [ZERuv.remoteConfig.addListener(redraw), ZERuv.remoteConfig.addConfigChangeListener(redraw)];
    // The configuration may have arrived between the first drawing and now.
    redraw();

    if (this.#hasReadAddress) return;
    this.#hasReadAddress = true;
    void this.#checkInviteParam();
    void this.#resumeSso();
  }

  override didUnMount(): void {
    this.#mounted = false;
    for (const unsubscribe of this.#subscriptions) unsubscribe();
    this.registerCodeCountdown.stop();
    this.emailCodeCountdown.stop();
    this.oidc.stopLoadingTimer();
    this.qr.resetQRCodeState();
  }

  edit(changes: Partial<LoginForm>): void {
    this.form = { ...this.form, ...changes };
    this.notifyListener();
  }

  async logIn(): Promise<void> {
    const { username, password } = this.form;
    await this.#submit('loginLoading', checkAccountForm(this.form), async () => {
      const response = isValidEmail(username)
        ? this.#requests.requestEmailLogin(username, password)
        : this.#requests.requestLoginWithUsernameAndPwd(username, password);
      this.loginSuccess(await response);
    });
  }

  /** True when the code is on its way. */
  sendRegisterCode(): Promise<boolean> {
    const email = this.form.registerEmail;
    const refusal = isValidEmail(email) ? undefined : loginT('validation.emailInvalidBeforeSend');
    return this.#submit('registerCodeSending', refusal, async () => {
      await this.#requests.requestEmailSendCode(email, EmailCodeType.register);
      if (this.#mounted) this.registerCodeCountdown.start();
    });
  }

  async register(): Promise<void> {
    const { registerEmail, registerEmailPassword, registerEmailName, registerEmailCode } = this.form;
    await this.#submit('registerLoading', checkRegisterForm(this.form), async () => {
      this.loginSuccess(
        await this.#requests.requestEmailRegister(
          registerEmail,
          registerEmailPassword,
          registerEmailName,
          registerEmailCode,
        ),
      );
    });
  }

  /** True when the code is on its way. */
  sendResetCode(): Promise<boolean> {
    const email = this.form.forgetEmail;
    const refusal = isValidEmail(email) ? undefined : loginT('validation.emailInvalid');
    return this.#submit('emailCodeSending', refusal, async () => {
      await this.#requests.requestEmailSendCode(email, EmailCodeType.reset);
      if (this.#mounted) this.emailCodeCountdown.start();
    });
  }

  /** Signs nobody in. True when the password has been changed. */
  resetPassword(): Promise<boolean> {
    const { forgetEmail, forgetCode, forgetNewPassword } = this.form;
    return this.#submit('forgetLoading', checkResetForm(this.form), async () => {
      await this.#requests.requestForgetPassword(forgetEmail, forgetCode, forgetNewPassword);
      this.resets++;
      this.edit({ password: '', forgetEmail: '', forgetCode: '', forgetNewPassword: '', forgetConfirmPassword: '' });
      this.loginType = LoginType.phone;
      toast.success(loginT('validation.resetSuccess'));
    });
  }

  async startSso(): Promise<void> {
    const [provider] = getSSOProviders();
    if (!provider) return;
    const complain = beginLogin();
    try {
      await this.oidc.startOidcLogin(provider.id);
    } catch (error) {
      console.error('OIDC login start failed:', error);
      complain(loginT('login.ssoStartFailed', { values: { provider: provider.name } }));
    }
  }

  /**
   * Throws when the response is no session. A form, a phone and a provider may answer at once: the window is on its way
   * as the first user then, and must not arrive as another.
   */
  loginSuccess(response: unknown, provider = 'local'): void {
    if (this.entering) return;
    applyLoginResp(response, provider);
    this.#clearSensitiveFields();
    this.entering = true;
    // The gate may still have an invitation to join before it loads the next page.
    void checkSpaceAndLogin().then((takenOver) => {
      this.entering = takenOver;
      this.notifyListener();
    });
    this.notifyListener();
  }

  #clearSensitiveFields(): void {
    const { username, registerEmail, registerEmailName, forgetEmail } = this.form;
    this.form = { ...emptyLoginForm(), username, registerEmail, registerEmailName, forgetEmail };
  }

  /** Runs a form's request, one at a time, unless its check refused it. True when it went through. */
  async #submit(busy: BusyFlag, refusal: string | undefined, request: () => Promise<void>): Promise<boolean> {
    if (this[busy] || this.entering) return false;
    const complain = beginLogin();
    if (refusal) {
      complain(refusal);
      return false;
    }
    this[busy] = true;
    this.notifyListener();
    try {
      await request();
      return true;
    } catch (failure) {
      if (this.#mounted) complain(failureText(failure));
      return false;
    } finally {
      this[busy] = false;
      this.notifyListener();
    }
  }

  async #checkInviteParam(): Promise<void> {
    const asked = new URLSearchParams(location.search).get('invite') ?? '';
    // Only the way back from an identity provider has lost it. Whoever else comes without one has given it up.
    const code = isInviteCode(asked) ? asked : getPendingOidcLogin() && getPendingInviteCode();
    if (!code) {
      clearPendingInviteCode();
      return;
    }
    savePendingInviteCode(code);
    if (code !== asked) putInAddress({ invite: code, action: 'login' });
    const reply = await this.#requests.requestInviteInfo(code).catch(() => undefined);
    // A "need_space" reply names no space to show.
    if (reply?.space_name) this.inviteInfo = reply;
    this.notifyListener();
  }

  async #resumeSso(): Promise<void> {
    const { handled, error } = await this.oidc.resumeOidcLoginIfPending();
    if (!handled || !this.#mounted) return;
    removeFromAddress(['oidc_error', 'error', 'error_description']);
    if (error) beginLogin()(error);
  }
}
