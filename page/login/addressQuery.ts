/** Takes parameters off the page's address without a new history entry. */
export function removeFromAddress(keys: Iterable<string>): void {
  const { searchParams } = new URL(location.href);
  const present = [...keys].filter((key) => searchParams.has(key));
  if (present.length === 0) return;
  changeAddress((query) => {
    for (const key of present) query.delete(key);
  });
}

/** For what has to outlast a reload. */
export function putInAddress(values: Record<string, string>): void {
  changeAddress((query) => {
    for (const [key, value] of Object.entries(values)) query.set(key, value);
  });
}

function changeAddress(change: (query: URLSearchParams) => void): void {
  const url = new URL(location.href);
  change(url.searchParams);
  try {
    history.replaceState(history.state, '', url);
  } catch {
    // A document whose address cannot change has no address bar to show them in.
  }
}
