/*
 * Finds sign-on providers by reading the remote configuration afresh on every call, so a name that
 * was unknown before the configuration arrived is found afterwards.
 */
import { ZERuv } from '@/framework/app/ZERuv';
import type { OidcProviderInfo } from '@/framework/config/remoteValues';
import { pause } from '../pause';

const CONFIG_PATIENCE_MS = 2000;

export function getSSOProviders(): OidcProviderInfo[] {
  return ZERuv.remoteConfig.oidcProviders;
}

export function getProviderById(id: string): OidcProviderInfo | undefined {
  return getSSOProviders().find((provider) => provider.id === id);
}

export function providerNameOf(id: string): string {
  // Also the answer while the configuration has not arrived.
  return getProviderById(id)?.name ?? 'SSO';
}

/** A page that has just come back from the provider does not know the providers' names yet. */
export async function providersArrived(): Promise<void> {
  const config = ZERuv.remoteConfig;
  // A failed request counts as arrived, since waiting longer would bring nothing.
  if (config.requestSuccess || config.requestFailed) return;
  const arrival = new AbortController();
  // The first notification of whatever kind cuts the pause short.
  const unsubscribe = config.addListener(() => arrival.abort());
  await pause(CONFIG_PATIENCE_MS, arrival.signal);
  unsubscribe();
}
