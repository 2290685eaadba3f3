import type { Processor } from 'unified';
import { extendParser, parserRule, type Syntax } from '@/framework/markdown/steps';

const SIGN = 62;

/** The last line without its sign below an open quotation, for each text that is being parsed. */
const answeredAt = new WeakMap<object, number>();

/** The parser takes the line below a quotation along: an answer would show as words of whoever is quoted. */
const quotationEnds: Syntax = {
  document: {
    [SIGN]: {
      name: 'blockQuote',
      tokenize(effects, ok, nok) {
        return parserRule(this.parser.constructs.document, SIGN).tokenize.call(this, effects, ok, nok);
      },
      continuation: {
        tokenize(effects, ok, nok) {
          const { line } = this.now();
          const end: typeof nok = (code) => {
            answeredAt.set(this.parser, line);
            return nok(code);
          };
          return (
            parserRule(this.parser.constructs.document, SIGN).continuation?.tokenize.call(this, effects, ok, end) ?? end
          );
        },
      },
      exit(effects) {
        parserRule(this.parser.constructs.document, SIGN).exit?.call(this, effects);
      },
    },
  },
  flow: {
    null: {
      name: 'answer',
      tokenize(_, ok, nok) {
        return (code) => (this.interrupt && answeredAt.get(this.parser) === this.now().line ? ok : nok)(code);
      },
    },
  },
};

export function quotationEndsPlugin(this: Processor): void {
  extendParser(this, [quotationEnds]);
}
