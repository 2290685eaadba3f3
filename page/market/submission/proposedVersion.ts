const NUMBERS = 3;

/** The version to offer for the next submission. What isn't a version of three numbers starts at 1.0.0. */
export function proposedVersion(current = ''): string {
  const parts = current.trim().replace(/^v/i, '').split('.');
  const numbers = parts.map((part) => Number.parseInt(part, 10));
  if (numbers.length !== NUMBERS || numbers.some((number) => !(number >= 0))) return '1.0.0';
  const [major, minor, patch = 0] = numbers;
  return [major, minor, patch + 1].join('.');
}
