/** The service's base address: of a built-in address only the origin counts. Throws when the build lacks one. */
export function resolveApiURL(build: { isDesktop: boolean; isDev: boolean; rawApiURL?: string }): string {
  const { isDesktop, isDev, rawApiURL } = build;
  if (!isDesktop || isDev) return '/api/v1/';
  if (!rawApiURL) {
    throw new Error('BUILD_API_URL is required for the desktop build, for example BUILD_API_URL=https://chat.example');
  }
  const origin = URL.parse(rawApiURL)?.origin;
  if (!origin || origin === 'null') {
    throw new Error(`BUILD_API_URL "${rawApiURL}" is not a valid full address; give it with its scheme (https://)`);
  }
  return `${origin}/v1/`;
}
