import type { Processor } from 'unified';
import { extendParser, parserRule, type Syntax } from './steps';

const STAR = 42;
const TILDE = 126;
const WORD = /[\p{L}\p{N}]/u;
const MARK = /[\p{P}\p{S}]/u;
/** A letter or a mark that needs no blank beside it. */
const CHINESE = /[\p{sc=Han}\p{sc=Hiragana}\p{sc=Katakana}\p{sc=Hangul}\u3001-\u303f\uff01-\uff65“”‘’]/u;

/** Codes below zero are blanks. */
const signOf = (code: number | null) => (code !== null && code > 0 ? String.fromCharCode(code) : '');

/**
 * The parser tells the two ends of bold or struck text apart by blanks, which Chinese has none of: it would leave the
 * marks of "**注意：**请看", "**版本：**2" and "原价~~¥9~~" where they are. So a mark ends what a letter follows, and begins
 * what one precedes.
 */
const besideChinese = (character: number, name: string): Syntax => ({
  text: {
    [character]: {
      name,
      tokenize(effects, ok, nok) {
        const { parser, events } = this;
        const before = signOf(this.previous);
        return parserRule(parser.constructs.text, character).tokenize.call(
          this,
          effects,
          (next) => {
            const marks = events.at(-1)?.[1];
            const after = signOf(next);
            if (marks && marks.end.offset - marks.start.offset > 1 && CHINESE.test(before + after)) {
              marks._open ||= WORD.test(before) && MARK.test(after);
              marks._close ||= MARK.test(before) && WORD.test(after);
            }
            return ok(next);
          },
          nok,
        );
      },
      resolveAll: (events, context) =>
        parserRule(context.parser.constructs.text, character).resolveAll?.(events, context) ?? events,
    },
  },
});

export function chineseBoldPlugin(this: Processor): void {
  const strikes = this.data().micromarkExtensions?.some(({ text }) => text?.[TILDE]);
  extendParser(this, [besideChinese(STAR, 'attention'), ...(strikes ? [besideChinese(TILDE, 'strikethrough')] : [])]);
}
