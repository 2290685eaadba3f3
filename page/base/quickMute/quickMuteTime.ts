/** The value of a "datetime-local" field. */
export function formatLocalDateTime(date: Date): string {
  const pad = (field: number) => String(field).padStart(2, '0');
  const day = `${date.getFullYear()}-${pad(date.getMonth() + 1)}-${pad(date.getDate())}`;
  return `${day}T${pad(date.getHours())}:${pad(date.getMinutes())}`;
}

/** Tomorrow at nine. */
export function defaultQuickMuteTime(now = new Date()): string {
  return formatLocalDateTime(new Date(now.getFullYear(), now.getMonth(), now.getDate() + 1, 9));
}
