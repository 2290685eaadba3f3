// The link with which the service sends a window to the binding page. It is captured once, when the page starts.
export const BIND_PATH = '/oidc/bind';

let entrySearch: string | undefined;

/** Whether the page was opened with a bind link. In the shell this is the only sign: its address has no route. */
export function isBindEntry(): boolean {
  return entrySearch !== undefined;
}

export function getBindInitialSearch(): string {
  return entrySearch ?? '';
}

export function markBindEntry(search: string): void {
  entrySearch = search;
}

export function clearBindEntry(): void {
  entrySearch = undefined;
}
