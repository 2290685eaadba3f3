const SAFE_ID = /^[A-Za-z0-9._-]{1,128}$/;

/**
 * Whether an id may stand unquoted in a shell command, as in the prompts that users hand to their agents. Ids come
 * from outside, so one that could end the command, name a folder or pass for an option is refused.
 */
function isShellSafeSpaceId(value: unknown): value is string {
  if (typeof value !== 'string') return false;
  const id = value.trim();
  return SAFE_ID.test(id) && id !== '..' && !/^[-.]/.test(id);
}

/** The trimmed id, or the placeholder, which the user replaces by hand. */
export function sanitizeShellId(value: unknown, placeholder: string): string {
  return isShellSafeSpaceId(value) ? value.trim() : placeholder;
}

export function sanitizeShellSpaceId(value: unknown): string {
  return sanitizeShellId(value, '<space-id>');
}
