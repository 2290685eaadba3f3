/*
 * Decodes a file's bytes and indents or tabulates them in a worker, so that long parsing doesn't
 * freeze the page.
 */
import { decodeText } from '../decodeText';
import { answerWith } from '../worker/answerWith';
import { parseJsonl } from './jsonl';
import { indentJson } from './jsonTokens';

answerWith(({ format, bytes }: { format: 'json' | 'jsonl'; bytes: Uint8Array }) => {
  const text = decodeText(bytes);
  return format === 'json' ? indentJson(text) : parseJsonl(text);
});
