import type { Element } from 'hast';
import { classesOf } from './steps';

const PREFIX = 'language-';

export function codeOf(pre: Element | undefined): Element | undefined {
  const [code] = pre?.tagName === 'pre' ? pre.children : [];
  return code?.type === 'element' && code.tagName === 'code' ? code : undefined;
}

/** What the writer put behind the opening fence; empty when nothing. */
export function languageOf(code: Element): string {
  return (
    classesOf(code)
      .find((name) => name.startsWith(PREFIX))
      ?.slice(PREFIX.length) ?? ''
  );
}
