/**
 * Splits a path into its segments, checks the two fixed words and the count, then decodes and
 * checks the two variable ones. A segment that fails gives undefined for the whole path.
 */
const SAFE_CONVOY_SEGMENT_RE = /^[\w.~-]+$/;

function decodePathSegment(segment = ''): string | undefined {
  try {
    // The check runs on the decoded text: "a%2Fb" becomes "a/b" and is refused for its slash. A
    // missing segment is '' and doesn't match either.
    return SAFE_CONVOY_SEGMENT_RE.exec(decodeURIComponent(segment))?.[0];
  } catch {
    // `decodeURIComponent` throws on a malformed escape such as "%E0%A4".
    return undefined;
  }
}

/** Reads "/convoy/<workspace>/issues/<issue>", with nothing hidden in percent escapes. */
export function parseConvoyIssuePath(path: string): { workspaceSlug: string; issueIdentifier: string } | undefined {
  // Empty segments drop out, so a trailing slash changes nothing.
  const [first, workspace, third, issue, ...rest] = path.split('/').filter(Boolean);
  if (first !== 'convoy' || third !== 'issues' || rest.length > 0) return undefined;
  const workspaceSlug = decodePathSegment(workspace);
  const issueIdentifier = decodePathSegment(issue);
  return workspaceSlug && issueIdentifier ? { workspaceSlug, issueIdentifier } : undefined;
}
