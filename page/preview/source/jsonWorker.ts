import { answerWith } from '../worker/answerWith';
import { parseJsonl } from './jsonl';
import { indentJson } from './jsonTokens';

answerWith(({ format, bytes }: { format: 'json' | 'jsonl'; bytes: Uint8Array }) => {
  const text = new TextDecoder().decode(bytes);
  return format === 'json' ? indentJson(text) : parseJsonl(text);
});
