// What an identity provider's end-session address looks like. The page and the shell each check it for themselves.

export const OIDC_END_SESSION_PATH_SUFFIXES = [
  'end_session',
  'endsession',
  'end-session',
  'logout',
  'signout',
  'sign-out',
];

export const OIDC_END_SESSION_REDIRECT_KEYS = [
  'post_logout_redirect_uri',
  'redirect_uri',
  'returnTo',
  'return_to',
  'return_url',
  'returnUrl',
];

export const OIDC_END_SESSION_QUERY_ALLOWLIST = [
  'id_token_hint',
  'logout_hint',
  'client_id',
  'state',
  'ui_locales',
  ...OIDC_END_SESSION_REDIRECT_KEYS,
];
