/**
 * Recognises the paths of issue pages: the project and the issue must decode to plain characters,
 * so "p%2Fq", a broken escape and a missing segment fail.
 */
function isDecodeSafe(segment = ''): boolean {
  try {
    return /^[\w.~-]+$/.test(decodeURIComponent(segment));
  } catch {
    return false;
  }
}

/** "/convoy/<project>/issues/<issue>", with nothing hidden in percent escapes. */
export function isConvoyIssuePathShape(path: string): boolean {
  const [first, project, third, issue, ...rest] = path.split('/').filter(Boolean);
  return first === 'convoy' && third === 'issues' && rest.length === 0 && isDecodeSafe(project) && isDecodeSafe(issue);
}
