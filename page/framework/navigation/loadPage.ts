/** Loads an address as a new page, also when it differs from the present one only in its fragment. */
export function loadPage(address: string, mode: 'assign' | 'replace' = 'assign'): void {
  const [target, fragment] = new URL(address, location.href).href.split('#');
  // The browser would only scroll to the fragment and leave the old page standing.
  const onlyScrolls = fragment !== undefined && target === location.href.split('#')[0];
  location[mode](address);
  if (onlyScrolls) location.reload();
}
