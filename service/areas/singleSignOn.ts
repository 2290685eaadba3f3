import { endLogins } from '../domain/logins';
import { invalid } from '../domain/Refusal';
import { isSameSecret } from '../domain/secrets';
import type { Api, OpenCall } from '../http/api';
import { isTrustedOrigin } from '../http/crossOrigin';
import { deviceFlagIn } from '../http/requestParts';
import { SAMPLE_PASSWORD } from '../sample/sampleIds';
import {
  bindingInfo,
  confirmBinding,
  createBoundAccount,
  getBinding,
  provePassword,
  provePhoneCode,
  sendPhoneCode,
  startBinding,
} from '../sso/bindings';
import { IDENTITIES, PROVIDER, requireSso, uidOf } from '../sso/provider';
import { signInPage } from '../sso/signInPage';
import { collectSignOn, getOpenSignOn, startSignOn } from '../sso/signOns';

const BASE = `auth/oidc/${PROVIDER.id}`;

/** Single sign-on as the client sees it. The provider is played on the spot, so no protocol is spoken behind it. */
export function singleSignOnRoutes(api: Api): void {
  api.open.get('user/thirdlogin/authcode', ({ service }) => {
    requireSso(service);
    return { authcode: startSignOn(service) };
  });
  api.open.get('user/thirdlogin/authstatus', ({ service, query }) => collectSignOn(service, query.text('authcode')));

  api.open.get(`${BASE}/authorize`, (call) => {
    const signOn = getOpenSignOn(call.service, call.query.text('authcode'));
    signOn.departure = { returnTo: returnAddressIn(call), deviceFlag: deviceFlagIn(call.query) };
    return call.http.html(signInPage());
  });
  api.open.post(`${BASE}/authorize`, signInAtProvider);

  // The provider keeps no session of its own, so the reply names no address at which to end one.
  api.post(`${BASE}/logout`, ({ service, login }) => endLogins(service, ({ id }) => id === login.id));

  bindingRoutes(api);
}

function signInAtProvider({ service, query, body, http }: OpenCall) {
  const authcode = query.text('authcode');
  const signOn = getOpenSignOn(service, authcode);
  if (!signOn.departure) throw invalid('authcode');
  const { returnTo, deviceFlag } = signOn.departure;
  const sendTo = (address: string) => http.redirect(new URL(address, returnTo), 303);

  if (body.has('cancel')) {
    signOn.refused = true;
    return sendTo('?oidc_error=1');
  }
  const identity = IDENTITIES.find(({ subject }) => subject === body.optionalText('subject'));
  if (!identity || !isSameSecret(body.optionalText('password') ?? '', SAMPLE_PASSWORD)) {
    return http.html(signInPage('The password is wrong.'));
  }

  signOn.uid = uidOf(service, identity);
  if (signOn.uid) return sendTo(returnTo);
  const token = startBinding(service, identity, deviceFlag);
  const link = new URLSearchParams({ token, authcode, return_to: new URL(returnTo).pathname, provider: PROVIDER.id });
  return sendTo(`/oidc/bind?${link}`);
}

/** The bind token travels to this address, so it must be the client's own page. */
function returnAddressIn({ query, origin }: OpenCall): string {
  const address = URL.parse(query.text('return_to'), origin);
  const isOwnPage = address && (address.origin === origin || isTrustedOrigin(address.origin));
  if (!isOwnPage || !address.protocol.startsWith('http')) throw invalid('return_to');
  return address.href;
}

function bindingRoutes(api: Api): void {
  const bindingIn = ({ service, body }: OpenCall) => getBinding(service, body.text('token'));

  api.open.get(`${BASE}/bind/info`, ({ service, query }) =>
    bindingInfo(service, getBinding(service, query.text('token'))),
  );
  api.open.post(`${BASE}/bind/verify/password`, async (call) => {
    const account = call.body.optionalText('identifier') ?? '';
    await provePassword(call.service, bindingIn(call), account, call.body.optionalText('password') ?? '');
    return { status: 'verified' };
  });
  api.open.post(`${BASE}/bind/verify/otp/send`, (call) => {
    sendPhoneCode(call.service, bindingIn(call));
    return { status: 'sent' };
  });
  api.open.post(`${BASE}/bind/verify/otp/check`, (call) => {
    provePhoneCode(call.service, bindingIn(call), call.body.optionalText('code') ?? '');
    return { status: 'verified' };
  });
  api.open.post(`${BASE}/bind/confirm`, (call) => confirmBinding(call.service, bindingIn(call)));
  api.open.post(`${BASE}/bind/create`, (call) => createBoundAccount(call.service, bindingIn(call)));
}
