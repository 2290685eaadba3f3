/*
 * Sends the login page's requests through the API client, all with BEFORE_SESSION. Password
 * sign-ins and registrations share #signIn, which adds the device and its flag. A QR sign-in takes
 * three calls in order: requestUUID opens it, pullLoginStatus follows it with that reply, and
 * requestLogin trades the resulting code for a login response.
 */
import { ZERuv } from '@/framework/app/ZERuv';
import type { APIClient } from '@/framework/rest/apiClient';
import { apiPath } from '@/framework/rest/apiPath';
import { getExpectedImDeviceFlag } from '@/framework/session/deviceFlag';
import type { SpaceInviteInfo } from '@/im/spaces/spaceRecords';
import type { LoginStatus } from './loginTypes';

/**
 * The numbers go out as code_type, so they belong to the service's interface and cannot be
 * renumbered here alone.
 */
export const EmailCodeType = { register: 0, reset: 2 } as const;
type EmailCodeType = (typeof EmailCodeType)[keyof typeof EmailCodeType];

export interface QrSessionReply {
  uuid: string;
  /**
   * Handed back with the uuid on each status request.
   */
  poll_secret?: string;
  qrcode: string;
}

export interface QrStatusReply {
  status: LoginStatus;
  uid?: string;
  /**
   * Not part of every reply, so check it before calling requestLogin.
   */
  auth_code?: string;
}

/** The window may still hold an old token. A refused password must not count as the end of that session. */
const BEFORE_SESSION = { suppressAuthExpiredLogout: true };

/** The calls of the login page. Those that sign in answer an unchecked login response. */
export class LoginRequests {
  readonly #api: APIClient;

  /**
   * The default is read at each construction, not when the module loads.
   */
  constructor(api = ZERuv.apiClient) {
    this.#api = api;
  }

  requestLoginWithUsernameAndPwd(username: string, password: string): Promise<unknown> {
    return this.#signIn('user/login', { username, password });
  }

  requestEmailLogin(email: string, password: string): Promise<unknown> {
    return this.#signIn('user/emaillogin', { email, password });
  }

  requestRegister(username: string, name: string, password: string): Promise<unknown> {
    return this.#signIn('user/usernameregister', { username, name, password });
  }

  /**
   * The password comes before the name here, but after it in requestRegister. All arguments are
   * strings, so the compiler does not notice a swap.
   */
  requestEmailRegister(email: string, password: string, name: string, code: string): Promise<unknown> {
    return this.#signIn('user/emailregister', { email, password, name, code });
  }

  requestEmailSendCode(email: string, codeType: EmailCodeType): Promise<unknown> {
    return this.#api.post('user/email/sendcode', { email, code_type: codeType }, BEFORE_SESSION);
  }

  /**
   * Sends neither device nor flag, as it does not go through #signIn: a reset opens no session by
   * itself.
   */
  requestForgetPassword(email: string, code: string, newPassword: string): Promise<unknown> {
    return this.#api.post('user/email/forgetpwd', { email, code, new_password: newPassword }, BEFORE_SESSION);
  }

  requestUUID(signal: AbortSignal): Promise<QrSessionReply> {
    return this.#api.get('user/loginuuid', { ...BEFORE_SESSION, param: getDevice(), signal });
  }

  /**
   * Takes the whole reply of requestUUID, which keeps the id and its secret together.
   */
  pullLoginStatus({ uuid, poll_secret }: QrSessionReply, signal: AbortSignal): Promise<QrStatusReply> {
    return this.#api.get('user/loginstatus', { ...BEFORE_SESSION, param: { uuid, poll_secret }, signal });
  }

  /** Redeems the one-time code that the phone's confirmation gave. */
  requestLogin(authCode: string): Promise<unknown> {
    // The request has no body, so the flag travels in the query. The device's details went out
    // earlier, with requestUUID.
    return this.#api.post(apiPath`user/login_authcode/${authCode}?flag=${deviceFlag()}`, undefined, BEFORE_SESSION);
  }

  requestInviteInfo(inviteCode: string): Promise<SpaceInviteInfo> {
    return this.#api.get(apiPath`space/invite/${inviteCode}`, BEFORE_SESSION);
  }

  /**
   * The flag and device are spread last and would win over credentials of the same name.
   */
  #signIn(path: string, credentials: Record<string, string>): Promise<unknown> {
    return this.#api.post(path, { ...credentials, flag: deviceFlag(), device: getDevice() }, BEFORE_SESSION);
  }
}

/**
 * A function, so that isPC is read at the time of the request. applyLoginResp derives the
 * session's deviceFlag the same way, and the two must agree.
 */
const deviceFlag = () => getExpectedImDeviceFlag(ZERuv.shared.isPC);

function getDevice() {
  const { deviceId, deviceName, deviceModel } = ZERuv.shared;
  return { device_id: deviceId, device_name: deviceName, device_model: deviceModel };
}
