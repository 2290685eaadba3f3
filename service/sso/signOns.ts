import { startLogin } from '../domain/logins';
import { invalid } from '../domain/Refusal';
import { randomId, sha256 } from '../domain/secrets';
import { getUser } from '../domain/users';
import type { Service } from '../service';
import { expiringTable } from '../store/expiringTable';

interface SignOn {
  /** Set once the window has set out for the provider. */
  departure?: { returnTo: string; deviceFlag: number };
  uid?: string;
  refused?: boolean;
}

const AuthStatus = { pending: 0, success: 1, failed: 2 };

/** Under the hash of the authcode, which is as good as a password once the user has signed in. */
const signOns = expiringTable<SignOn>('signOns', 5 * 60_000);

export function startSignOn(service: Service): string {
  const authcode = randomId();
  signOns.add(service, sha256(authcode), {});
  return authcode;
}

/** A sign-on that has not come to an end yet. */
export function getOpenSignOn(service: Service, authcode: string): SignOn {
  const signOn = signOns.find(service, sha256(authcode));
  if (!signOn || signOn.uid || signOn.refused) throw invalid('authcode');
  return signOn;
}

/** Hands out the session of a finished sign-on, once. */
export function collectSignOn(service: Service, authcode: string) {
  const signOn = signOns.find(service, sha256(authcode));
  if (!signOn || signOn.refused) return { status: AuthStatus.failed };
  if (!signOn.uid || !signOn.departure) return { status: AuthStatus.pending };
  signOns.rows(service).delete(sha256(authcode));
  const result = startLogin(service, getUser(service, signOn.uid), signOn.departure.deviceFlag);
  return { status: AuthStatus.success, result };
}
