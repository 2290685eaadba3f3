/*
 * Signs a device in by QR code: one call starts an attempt, one reports on it, and the last trades
 * a code for a login. All are open, since the caller has no login yet.
 */
import { qrLoginStatus, redeemQrLogin, startQrLogin } from '../domain/qrLogins';
import type { Api } from '../http/api';
import { Fields } from '../http/Fields';
import { deviceFlagIn, deviceIn } from '../http/requestParts';

export function qrSignInRoutes(api: Api): void {
  // The device's fields lie flat in the query, but `deviceIn` looks for them under `device`, hence
  // the wrapping.
  api.open.get('user/loginuuid', ({ service, query }) =>
    startQrLogin(service, deviceIn(new Fields({ device: query.all }))),
  );

  // The request's abort signal is passed on, so the status call can notice that the client has
  // hung up.
  api.open.get('user/loginstatus', ({ service, query, http }) =>
    qrLoginStatus(service, query.text('uuid'), query.optionalText('poll_secret') ?? '', http.req.raw.signal),
  );

  api.open.post('user/login_authcode/:code', ({ service, query, param }) =>
    redeemQrLogin(service, param('code'), deviceFlagIn(query)),
  );
}
