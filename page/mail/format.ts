import { clickDownloadLink } from '@/framework/download/download';
import type { Locale } from '@/framework/text/locale';
import { createLocaleFormatter } from '@/framework/text/localeFormatter';

const MIB = 1024 ** 2;

export const SEEN = '\\Seen';
export const FLAGGED = '\\Flagged';

/** The month, day and time in the locale's own order, with the year unless it is the present one. */
export function formatMessageDate(value: string, locale: Locale): string {
  const date = new Date(value);
  if (Number.isNaN(date.getTime())) return '';
  const year = date.getFullYear() === new Date().getFullYear() ? undefined : 'numeric';
  return createLocaleFormatter(locale).dateTime(date, {
    year,
    month: 'short',
    day: 'numeric',
    hour: '2-digit',
    minute: '2-digit',
  });
}

export function formatFileSize(bytes: number): string {
  if (!Number.isFinite(bytes) || bytes <= 0) return '0 KB';
  return bytes < MIB ? `${Math.max(1, Math.round(bytes / 1024))} KB` : `${(bytes / MIB).toFixed(1)} MB`;
}

export function downloadBlob(blob: Blob, name: string): void {
  const address = URL.createObjectURL(blob);
  clickDownloadLink(address, name, false);
  setTimeout(() => URL.revokeObjectURL(address), 0);
}

/** Chinese keyboards have their own commas. In a quoted name none separates; between two stray quotes lies an address. */
const BETWEEN_SEPARATORS = /(?:"(?:\\.|[^"\\<>])*"(?=\s*<)|\\?[^;,；，\n])+/g;

export function splitAddresses(text: string): string[] {
  return (text.match(BETWEEN_SEPARATORS) ?? []).flatMap(splitColumn);
}

/** A quoted name is one, even with an address in it. */
const WORD = /"(?:\\.|[^"\\])*"|\S+/g;

/** A field of one line makes blanks of the line breaks in a pasted column. Those in a name stay. */
function splitColumn(text: string): string[] {
  const addresses: string[] = [];
  let last = '';
  for (const word of text.match(WORD) ?? []) {
    // Behind an address only its own "<…>" can follow, for which it then was the name.
    const isNext = addresses.length === 0 || (/@./.test(last) && (last.endsWith('>') || !word.startsWith('<')));
    if (isNext) addresses.push(word);
    else addresses.push(`${addresses.pop()} ${word}`);
    last = word;
  }
  return addresses;
}

/** Keywords have no letter case. */
export function hasKeyword(keywords: readonly string[], keyword: string): boolean {
  return keywords.some((own) => own.toLowerCase() === keyword.toLowerCase());
}
