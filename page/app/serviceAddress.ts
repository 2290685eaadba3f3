/**
 * Where the service is. An address that is built in wins, so that nothing beside a release can redirect it. Else the
 * document may name one, as that of `npm start` does. A file of settings would cost a round trip before anything runs.
 */
export function serviceAddress(): string {
  const named = document.querySelector<HTMLMetaElement>('meta[name="service-address"]');
  return import.meta.env.BUILD_API_URL || named?.content || location.origin;
}
