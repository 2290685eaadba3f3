/** The wire counts in whole seconds wherever it does not say otherwise. */
export function nowInSeconds(): number {
  return Math.floor(Date.now() / 1000);
}

export function isoTime(seconds = Date.now() / 1000): string {
  return new Date(seconds * 1000).toISOString();
}
