/** For a proxy these names mean itself. The browser doesn't ask it for them either. */
const THIS_COMPUTER = ['localhost', '127.0.0.1', '[::1]'];

/**
 * Has all that the shell fetches by itself take the way that these variables name. The browser reads them too, but
 * Node's `fetch` doesn't.
 */
export async function followProxy(env: Record<string, string | undefined>): Promise<void> {
  const read = (name: string) => env[name] || env[name.toUpperCase()] || '';
  const [httpProxy = '', httpsProxy = ''] = ['http_proxy', 'https_proxy'].map((name) =>
    withScheme(read(name) || read('all_proxy')),
  );
  if (!httpProxy && !httpsProxy) return;

  const exceptions = read('no_proxy').split(/[\s,]+/);
  const noProxy = exceptions.includes('*') ? '*' : [...exceptions, ...THIS_COMPUTER].join();
  // Only here, since it would take the place of Node's own connections for everybody.
  const { EnvHttpProxyAgent, setGlobalDispatcher } = await import('undici');
  try {
    // Many proxies let tunnels through for https only.
    setGlobalDispatcher(new EnvHttpProxyAgent({ httpProxy, httpsProxy, noProxy, proxyTunnel: false }));
  } catch {
    // The error would quote the address, which may hold a password.
    console.warn('[proxy] the environment names a proxy by an address that cannot be used; doing without');
  }
}

function withScheme(address: string): string {
  return address === '' || address.includes('://') ? address : `http://${address}`;
}
