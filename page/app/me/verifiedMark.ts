// The mark in the address to which the identity provider sends the user back from real-name verification.

const MARK = 'verified';

export function withVerifiedMark(query: string): string {
  const marked = new URLSearchParams(query);
  marked.set(MARK, '1');
  return `?${marked}`;
}

/** Takes the mark out of the address bar, and answers whether it was there. */
export function takeVerifiedMark(): boolean {
  const address = new URL(location.href);
  if (!address.searchParams.getAll(MARK).includes('1')) return false;
  address.searchParams.delete(MARK);
  try {
    history.replaceState(history.state, '', address);
  } catch {
    // A mark that stays does no harm.
  }
  return true;
}
