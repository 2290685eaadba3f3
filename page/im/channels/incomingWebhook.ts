const UID_PREFIX = 'iwh_';

/** No user stands behind such a uid: it has no profile, and no information to fetch. */
export function isIncomingWebhookSender(uid: string | undefined): boolean {
  return uid?.startsWith(UID_PREFIX) ?? false;
}
