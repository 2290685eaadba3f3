type PathValue = string | number | null | undefined;

/** No encoding disarms these three: each would make the address name another resource. */
export function isPathSegment(value: string): boolean {
  return value !== '' && value !== '.' && value !== '..';
}

/**
 * Builds a path from raw values: apiPath`groups/${groupNo}/members`. Ids come from other people's messages and
 * links, so each is encoded as exactly one segment, and one that cannot be a segment throws.
 */
export function apiPath(pieces: TemplateStringsArray, ...values: PathValue[]): string {
  return pieces.reduce((path, piece, index) => {
    const value = String(values[index - 1] ?? '');
    const inQuery = path.includes('?');
    if (!inQuery && !isPathSegment(value)) throw new Error(`Invalid path segment "${value}" after "${path}"`);
    return path + encodeURIComponent(value.toWellFormed()) + piece;
  });
}
