const PREVIEW_LENGTH = 160;
const ENTITIES: Record<string, string> = { amp: '&', lt: '<', gt: '>', quot: '"', nbsp: ' ' };

/** Good enough to search and to show a line of. An element that never ends takes the rest with it. */
export function plainTextOf({ text, html }: { text: string; html: string }): string {
  if (text.trim()) return text;
  return html
    .replace(/<(head|script|style)\b.*?(?:<\/\1>|$)|<[^<>]*>/gis, ' ')
    .replace(/&(\w+);/g, (entity, name) => ENTITIES[name] ?? entity);
}

export function previewOf(body: { text: string; html: string }): string {
  return plainTextOf(body).replace(/\s+/g, ' ').trim().slice(0, PREVIEW_LENGTH).toWellFormed();
}
