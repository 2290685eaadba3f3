import type { Processor } from 'unified';
import { extendParser, parserRule, type Syntax } from './steps';

const STAR = 42;
const LETTER = /[\p{sc=Han}\p{sc=Hiragana}\p{sc=Katakana}\p{sc=Hangul}]/u;
const MARK = /[\p{P}\p{S}]/u;

const isOne = (kind: RegExp, code: number | null) => code !== null && code > 0 && kind.test(String.fromCharCode(code));

/**
 * The parser tells the two ends of bold text apart by blanks, which Chinese has none of: it would leave the stars of
 * "**注意：**请看" where they are. So a letter beside them counts like a blank.
 */
const chineseBold: Syntax = {
  text: {
    [STAR]: {
      name: 'attention',
      tokenize(effects, ok, nok) {
        const { previous, parser, events } = this;
        return parserRule(parser.constructs.text, STAR).tokenize.call(
          this,
          effects,
          (next) => {
            const stars = events.at(-1)?.[1];
            if (stars && stars.end.offset - stars.start.offset > 1) {
              stars._open ||= isOne(LETTER, previous) && isOne(MARK, next);
              stars._close ||= isOne(MARK, previous) && isOne(LETTER, next);
            }
            return ok(next);
          },
          nok,
        );
      },
      resolveAll: (events, context) =>
        parserRule(context.parser.constructs.text, STAR).resolveAll?.(events, context) ?? events,
    },
  },
};

export function chineseBoldPlugin(this: Processor): void {
  extendParser(this, [chineseBold]);
}
