/** The states of a QR sign-in, spelled as the service's status reply spells them. */
export const LoginStatus = {
  getUUID: 'getUUID',
  waitScan: 'waitScan',
  scanned: 'scanned',
  authed: 'authed',
  expired: 'expired',
} as const;
export type LoginStatus = (typeof LoginStatus)[keyof typeof LoginStatus];

/** The modes of the login page; `phone` is the account pane. */
export const LoginType = { qrcode: 0, phone: 1, register: 2, forgetPassword: 3 } as const;
export type LoginType = (typeof LoginType)[keyof typeof LoginType];
