export const MAX_BYTES = 10_240;

export function getByteLength(text: string): number {
  return new TextEncoder().encode(text).length;
}

/** Some writers store line breaks escaped. A text that has a real one means its backslashes as they stand. */
export function normalizeGroupMdContent(text: string): string {
  return text.includes('\n') ? text : text.replace(/(?:\\r)?\\n/g, '\n');
}
