declare global {
  interface Window {
    /** Set by the host's "/runtime-config.js", where it has one. */
    zunoRuntimeConfig?: { serviceAddress?: string };
  }
}

/** Where the service is. An address that is built in wins, so that nothing beside a release can redirect it. */
export function serviceAddress(): string {
  return import.meta.env.BUILD_API_URL || window.zunoRuntimeConfig?.serviceAddress || location.origin;
}
