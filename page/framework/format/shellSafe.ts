const SAFE_ID = /^[A-Za-z0-9_][A-Za-z0-9._-]{0,127}$/;

/**
 * Whether an id may stand unquoted in a shell command, as in the prompts that users hand to their agents. Ids come
 * from outside, so one that could end the command, name a folder or pass for an option is refused.
 */
function isShellSafeSpaceId(value: unknown): value is string {
  return typeof value === 'string' && SAFE_ID.test(value.trim());
}

/** The trimmed id, or the placeholder, which the user replaces by hand. */
export function sanitizeShellId(value: unknown, placeholder: string): string {
  return isShellSafeSpaceId(value) ? value.trim() : placeholder;
}

export function sanitizeShellSpaceId(value: unknown): string {
  return sanitizeShellId(value, '<space-id>');
}
