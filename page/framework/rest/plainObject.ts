/** Narrows a value from outside (a reply, a stored record) to something whose fields can be read. */
export function isPlainObject(value: unknown): value is Record<string, unknown> {
  return typeof value === 'object' && value !== null && !Array.isArray(value);
}
