// Which marks around words are there to format them. Code, patterns, sums and faces are full of the same signs, and
// where either could be meant, the text shows as typed.

type Range = readonly [start: number, end: number];

/** Words between their marks, with the line on both sides of these. */
interface Marked {
  marks: string;
  before: string;
  words: string;
  after: string;
}

/** What stands there if the words are formatted. */
type Edges = { [Place in 'before' | 'first' | 'last' | 'after']: RegExp };

/** "so *very* good", "(_really_)" and "*very*-nice", but not "a.*, b.*", "*test*.py", "^.*a.*$", "a:*b*" or "*_*". */
const SINGLE: Edges = {
  before: /(?:^|[\s([|>"'*_~`\u0080-\uffff]|[^a-z\d]:)$/i,
  first: /^[("'[<`!@#$+*_-]{0,3}[\p{L}\p{N}\p{Extended_Pictographic}\ufdd0-\ufdd9“‘（《【「『¥€£]/u,
  last: /[a-z\d\u0080-\uffff][^a-z\d\s\\/^|{&=<]{0,4}$/i,
  after: /^(?:[.,;:!?)\]}"'*_~`-]{0,4}(?:$|[\s\u0080-\uffff]|(?<=\])\()|'s|th\s|\(\*\w\*\)|\||-[a-z]+(?:[\s,;!?]|$))/i,
};

// "**U**nited", "**a**/**b**" and "**.env**" too, but not "a/**/b/**/c", "2**8**2" or "{**a,**b}".
const DOUBLE: Edges = {
  before: /(?:^|[^\\^$&<@#~=%+\d]|[\u0080-\uffff]=)$/,
  first: /^(?!\/(?:\*|.*\/$))[("'[<`!@#$+*_./\\=>&|?%^{~-]{0,3}[a-z\d\u0080-\uffff]/i,
  last: /[a-z\d\u0080-\uffff][^a-z\d\s\\/^|&<]{0,4}$/i,
  after: /^(?:$|[^\\^$&@~])/,
};

/** "原价~~100元~~80元", but not "10~~20~~30", nor "好的~~谢谢~~", which only sounds friendly. */
const STRUCK: Edges = { ...SINGLE, before: /(?:^|[^a-z\d的谢哈嗯哦呢啦呀哟啊吧嘻嘿哇噢喔了])$/i, after: /^/ };

type Doubt = (marked: Marked) => boolean;

/** A command or an option, and the blank behind it. No sentence puts a formatted word there. */
export const COMMAND =
  /(?:^|[^\w.-])(?:cat|cd|chmod|chown|cp|echo|grep|kill|ls|mv|rmi?|rsync|scp|sed|tar|--?[a-z][\w-]*|\/[a-z])\s+/;
const COMMAND_BEFORE = new RegExp(`${COMMAND.source}(?:(?=\\S*[*/])\\S+\\s+)*$`);

/** "ls *a*" and "-name a.* *b*". */
const isArgument: Doubt = ({ before }) => COMMAND_BEFORE.test(before);

/** `["*a*"]`, `{"a": "so *b*"}`, `f('_a_', '_b_')`, `-m "*a*"` and `LIKE '_a_'`, but not `say "*a*"`. */
const isInString: Doubt = ({ before, after }) =>
  /(?:[=~[{]|\w\(|["']:|\s--?[a-z][\w-]*|LIKE|grep|echo)\s*(?:["'][^"']*["'][,\s]\s*)*["'][^"']*$/.test(before) &&
  /["']/.test(after);

/** "$a == *b*", "key=*a*,*b*" and "// *a*" */
const isInCode: Doubt = ({ before, after }) =>
  /(?:[=!]=|=~|&&|\|\|)\s*$|\w=\S*$|^\s*\/[/*]/.test(before) || /^\s*(?:[=!]=|&&)/.test(after);

/** "_a_ = b + _c_", but not "F = *m* × *a*". */
const isVariable: Doubt = ({ before, after }) =>
  /[\w)\]]\s*[-+*/=<>]\s*$/.test(before) || /^\s*[-+*/=<>]\s/.test(after);

/** "李**、王**", "王**先生", "尾号**12和**34" and "京A*****和京B*****", which hide something. */
const isHiding: Doubt = ({ marks, before, words }) =>
  /[\p{L}\p{N}]$/u.test(before) &&
  (marks.length > 3 || /^(?:[、，。；：！？]|(?:先生|女士|小姐|老师|同学).)|.[和与及、]$/.test(words));

/** Little words. They show that a sentence goes on. */
const PARTICLE =
  '[不个为了会但使则即及可在地就将对已并应当很得把指是更最有的而能被要让请还这那都须从设令也又叫由本第等于和与\\p{sc=Hiragana}]';
const AFTER_PARTICLE = new RegExp(`${PARTICLE}$`, 'u');
const BEFORE_PARTICLE = new RegExp(`^${PARTICLE}`, 'u');

/** "长*宽*高" and "王*和李*的", but not "这是*重点*内容". */
const isFactor: Doubt = ({ before, words, after }) =>
  /[\p{L}\d]$/u.test(before) &&
  /^[\p{L}\d]/u.test(after) &&
  (/^[和与或]/.test(words) || !(AFTER_PARTICLE.test(before) || BEFORE_PARTICLE.test(after)));

/** "snake_case", "NEXT_DATA", "camelCase", and what Python and others write between double underscores. */
const NAME =
  /^(?:\w*_\w*|[A-Z]{2,}|[a-z]+[A-Z]\w*|all|author|call|class|debug|del|dict|dir(?:name)?|doc|enter|eq|exit|file(?:name)?|future|getattr|getitem|hash|import|init|iter|len|main|mocks|module|name|new|next|path|proto|pycache|repr|setattr|slots|snapshots|str|tests|typename|version)$/;

/** "2**8**2", but not "un**believ**able" at an end of a word. */
const isInWord: Doubt = ({ before, words, after }) =>
  [before.at(-1), words[0], words.at(-1), after[0]].every((edge) => /[a-z\d]/i.test(edge ?? ''));

/** "sql`a b`", "log(`a`, `b`)", "FILE=`date`", "`date`.log", "if [ `id` ]", "const a = `b`;" and "a ? `b` : `c`". */
const isValue: Doubt = ({ before, words, after }) =>
  (/\w$/.test(before) && /\s|\$\{/.test(words)) ||
  /\w(?:=|\((?:[^()]*,\s*)?)$|\s\?\s(?:[^?]*\s:\s)?$|\bif\s\[\s$|\w=`[^`]*`\S*$/.test(before) ||
  /^(?:[.@_][\w`]|;\sdo\s)/.test(after) ||
  (/[\w\]]\s*=\s*$/.test(before) && /^\s*(?:[;,)]|$)/.test(after));

/** As much of a text as tells what it is. */
const LOOK_AT = { line: 100, statement: 500 };

/** "SELECT `id` FROM `users`", but not "Select `Open` from the menu". */
function isInQuery(source: string, [start, end]: Range): boolean {
  const before = source.slice(Math.max(0, start - LOOK_AT.statement), start).split(/\n\s*\n|;\s*\n/);
  const [after = ''] = source.slice(end, end + LOOK_AT.statement).split(/\n\s*\n|;\s*\n/, 1);
  const statement = `${before.at(-1)} ${after}`;
  const isQuery =
    /\b(?:FROM|JOIN|WHERE|(?:GROUP|ORDER)\s+BY|(?:ALTER|CREATE|DROP|GRANT|INSERT|SHOW)\s+[A-Z]{3,}|UPDATE\s+\S*\s+SET)\s/.test(
      statement,
    ) ||
    (/\b(?:delete|insert|select|update)\s/.test(statement) && /\s(?:where\s|values\s*\()/.test(statement));
  return isQuery && !/\b(?:the|are|you|your|this|it|then|can|which|an)\b/.test(statement);
}

/** The doubts about each kind of mark. */
const DOUBTS: Record<string, readonly Doubt[]> = {
  '`': [isValue, isArgument],
  '*': [isInString, isHiding, isInWord, isArgument, isInCode, isFactor],
  '**': [isInString, isHiding, isInWord],
  _: [isInString, isVariable, isArgument, isInCode, ({ words }) => words.includes('_') && NAME.test(words)],
  __: [isInString, isVariable, ({ words }) => NAME.test(words)],
  '~~': [isInString],
};
const EDGES: Record<string, Edges> = { '**': DOUBLE, '~~': STRUCK };

const MARKS = '*_~';

/** Whether the stretch, which begins and ends with its marks, is formatted by them. */
export function takeEffect(source: string, range: Range): boolean {
  const [start, end] = range;
  const sign = source.charAt(start);
  // "***a***" has two pairs of marks, one in the other.
  const isMark = (at: number) => sign !== '`' && MARKS.includes(source[at] ?? ' ');
  let [from, to, first, last] = [start, end, start, end];
  while (isMark(from - 1)) from--;
  while (isMark(to)) to++;
  while (first < end && isMark(first)) first++;
  while (last > first && isMark(last - 1)) last--;
  const [before = ''] = source
    .slice(Math.max(0, from - LOOK_AT.line), from)
    .split('\n')
    .slice(-1);
  const [after = ''] = source.slice(to, to + LOOK_AT.line).split('\n', 1);
  const marked = { marks: source.slice(from, first), before, words: source.slice(first, last), after };

  const isDouble = sign !== '`' && source[start + 1] === sign && source[end - 2] === sign;
  const mark = isDouble ? sign + sign : sign;
  if (DOUBTS[mark]?.some((isDoubtful) => isDoubtful(marked))) return false;
  if (sign === '`') return !isInQuery(source, range);
  const edges = EDGES[mark] ?? SINGLE;
  return (
    edges.before.test(before) &&
    edges.first.test(marked.words) &&
    edges.last.test(marked.words.slice(-5)) &&
    edges.after.test(after)
  );
}
