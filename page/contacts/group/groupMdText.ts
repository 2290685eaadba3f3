export const MAX_BYTES = 10_240;

/** Some writers store line breaks escaped. A text that has a real one means its backslashes as they stand. */
export function normalizeGroupMdContent(text: string): string {
  return text.includes('\n') ? text : text.replace(/(?:\\r)?\\n/g, '\n');
}
