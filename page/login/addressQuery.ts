/** Takes parameters off the page's address without a new history entry. */
export function removeFromAddress(keys: Iterable<string>): void {
  const url = new URL(location.href);
  const present = [...keys].filter((key) => url.searchParams.has(key));
  if (present.length === 0) return;
  for (const key of present) url.searchParams.delete(key);
  try {
    history.replaceState(history.state, '', url);
  } catch {
    // A document whose address cannot change has no address bar to show them in.
  }
}
