// Which marks around words are there to format them. Code, patterns, sums and faces are full of the same signs, and
// where either could be meant, the text shows as typed.

export type Range = readonly [start: number, end: number];

/** Words between their marks, with the line on both sides of these. */
export interface Marked {
  marks: string;
  before: string;
  words: string;
  after: string;
}

/** What stands there if the words are formatted. */
type Edges = { [Place in 'before' | 'first' | 'last' | 'after']: RegExp };

/** "so *very* good", "(_really_)" and "*very*-nice", but not "a.*, b.*", "*test*.py", "^.*a.*$", "a:*b*" or "*_*". */
const SINGLE: Edges = {
  before: /(?:^|[\s([|>"'*_~`\u0080-\uffff]|[^a-z\d]:|[a-z]-)$/i,
  first: /^[("'[<`!@#$+*_-]{0,3}[\p{L}\p{N}\p{Extended_Pictographic}\ufdd0-\ufdd9“‘（《【「『¥￥€£]/u,
  last: /[a-z\d\u0080-\uffff][^a-z\d\s\\/^|{&=<]{0,4}$/i,
  after: /^(?:[.,;:!?)\]}"'*_~`-]{0,4}(?:$|[\s\u0080-\uffff]|(?<=\])\()|'s|th\s|\(\*\w\*\)|\||-[a-z]+(?:[\s,;!?]|$))/i,
};

// "**U**nited", "**a**/**b**" and "**.env**" too, but not "a/**/b/**/c", "2**8**2" or "{**a,**b}".
const DOUBLE: Edges = {
  before: /(?:^|[^\\^$&<@#~=%+\d]|[\u0080-\uffff]=)$/,
  first: /^(?!\/(?:\*|.*\/$))[("'[<`!@#$+*_./\\=>&|?%^{~-]{0,3}[a-z\d\u0080-\uffff]/i,
  last: /[a-z\d\u0080-\uffff][^a-z\d\s\\/^|&<]{0,4}$/i,
  after: /^(?:$|[^\\^$&@~]|&#?\w+;)/,
};

const STRUCK: Edges = { ...SINGLE, before: /(?:^|[^a-z\d])$/i, after: /^/ };

/** Behind these marks anything may follow: "**负责人：**@Li", "**价格：**$5". */
const CHINESE_END = /[：，。；！？、）】》”]$/;

type Doubt = (marked: Marked) => boolean;

const holdsOneOf = (words: string) => new RegExp(`(?:^|[\\s("'*_])(?:${words})(?:$|[\\s,.;:!?)"'*_])`, 'i');
/** Little words that show a sentence, even one about a query or a command. */
const OF_SENTENCE = 'an|the|this|that|these|those|it|you|your|are|can|which';
export const SENTENCE = holdsOneOf(OF_SENTENCE);
/** And more that no command is made of. */
const NO_COMMAND = holdsOneOf(
  `${OF_SENTENCE}|some|any|i'm|he|she|we|they|me|my|his|her|its|our|us|them|their|is|was|were|be|been|am|isn't|don't|` +
    "it's|could|will|would|should|must|may|might|does|did|have|has|had|and|or|with|of|to|but|not|no|yes|so|too|very|" +
    'really|also|only|just|than|about|because|never|always|now|here|there|what|why|how|who|please|see|hello|hi|ok|oh|' +
    'thanks|click|press',
);

/** Commands that take files or patterns, as no sentence does. */
const FILE_COMMANDS = 'cat|cd|chmod|chown|cp|del|echo|grep|kill|ls|mv|rmi?|rsync|scp|sed|tar';
/** Behind these nobody begins a sentence. */
const COMMANDS =
  `${FILE_COMMANDS}|apt|apt-get|awk|brew|cargo|curl|dir|dnf|docker|export|findstr|git|helm|journalctl|killall|kubectl|ln|` +
  'locate|mkdir|node|npm|npx|pip3?|pkill|pnpm|python3?|redis-cli|ren|rg|rmdir|robocopy|ssh|svn|systemctl|tail|unzip|wget|' +
  'whereis|xcopy|yarn|yum|zip|(?:Get|Remove|Set|Stop)-[A-Z][a-z]+';

const COMMAND_START = new RegExp(String.raw`^\s*(?:[$%]\s|\.{0,2}\/|~\/|(?:sudo\s+)?(?:${COMMANDS})\s)`);

export const isCommand = (line: string) => COMMAND_START.test(line) && !NO_COMMAND.test(line);

/** "for i in range(3):", "df = 5", "free -m", "host: localhost" and "0 3 * * * a.sh" */
const CODE =
  /^\s*[a-z][ -~]*(?:\w\(|\s(?:=|<-)\s|\s--?[a-z]|[{;]$)|^[a-z][\w.-]*(?:\(|:\s+(?:[\d.]+|true|false|localhost)$)|^(?:[\d*][\d*/,-]*\s+){5}|^(?:\d+\.){3}\d/;
/** What most programs are told to do. */
const SUBCOMMANDS =
  'add|apply|build|checkout|clean|commit|delete|deploy|diff|exec|get|init|install|log|migrate|pull|push|reboot|reload|restart|' +
  'rm|run|status|stop|test|update|upgrade';
const ARGUMENT = new RegExp(
  String.raw`^\s*\S+\s+(?:${SUBCOMMANDS})(?:\s|$)|\s(?:(?:start|up)$|\/|(?!https?:)\S*(?:[a-z][./@:=]\w|\d\.\d+\.\d))`,
);
const FEW_LOWER_WORDS = /^\s*[a-z][\w.-]*(?:\s+[a-z\d_./~:@*"'$=+-]+){1,4}\s*$/;

/** "terraform apply", "ssh root@a.io" and other lines of scripts, but not "buy milk", nor "git 仓库已迁移". */
export const isCodeLine = (line: string) =>
  CODE.test(line) ||
  (!/\s[^\0-\x7f]{4}/.test(line) &&
    (isCommand(line) || (FEW_LOWER_WORDS.test(line) && ARGUMENT.test(line) && !NO_COMMAND.test(line))));

/** A command, a keyword of a query, an option, a path or a sign of code. */
const IN_COMMAND = new RegExp(
  [
    COMMAND_START.source,
    String.raw`\b(?:DEL|FROM|GET|GLOB|KEYS|LIKE|MATCH|SCAN|SELECT|SUBSCRIBE|WHERE)\s`,
    String.raw`\s--?[a-z]|[\w\])"']\s*:?=|\w:\(|[{}<|$\\]|\w_\w|\w/\w+/`,
  ].join('|'),
);

/** A Chinese word, or a label as in "*Status:* open | *Assigned to:* Li". */
const NO_ARGUMENT = /[^\0-\x7f]|^[A-Z][\w ]*:$/;

/** "git add *a*", "MATCH *a*", "key = *a*" and "case $x in *a*)" stand where a word has begun what is no sentence. */
const isInCommand: Doubt = ({ before, words, after }) => {
  const [start, end] = [before.replace(/.*[^\0-\x7f]/, ''), after.replace(/[^\0-\x7f].*/, '')];
  return (
    (IN_COMMAND.test(start) &&
      /[^\w-]$/.test(start) &&
      !NO_ARGUMENT.test(words) &&
      !NO_COMMAND.test(`${start}${words}${end}`.replace(/\b(?:AND|NOT|OR)\b/g, ''))) ||
    /^\).*;;/.test(after)
  );
};

/** A command or an option, and the blank behind it. No sentence puts a formatted word there. */
export const COMMAND = new RegExp(
  String.raw`(?:^|[^\w.-])(?:${FILE_COMMANDS}|--?[a-z][\w-]*|\/[a-z]|DEL|GLOB|KEYS|LIKE|MATCH|SUBSCRIBE|` +
    `(?:${COMMANDS}) (?:${SUBCOMMANDS}))\\s+`,
);
const COMMAND_BEFORE = new RegExp(`${COMMAND.source}(?:(?=\\S*[*/])\\S+\\s+)*$`);

/** "ls *a*" and "-name a.* *b*". */
export const isArgument = ({ before }: Pick<Marked, 'before'>) => COMMAND_BEFORE.test(before);

/** `["*a*"]`, `{"a": "so *b*"}`, `f(a, '_b_')`, `-m "*a*"` and `LIKE '_a_'`, but not `say "*a*"`. */
export const isInString = ({ before, after }: Pick<Marked, 'before' | 'after'>) =>
  /(?:[=~[{]|\w\((?:[^()"']*,)?|["']:|\s--?[a-z][\w-]*|LIKE|grep|echo)\s*(?:["'][^"']*["'][,\s]\s*)*["'][^"']*$/.test(
    before,
  ) && /["']/.test(after);

/** "$a == *b*", "// *a*" and "TypeError: *a*" */
const isInCode: Doubt = ({ before, after }) =>
  /(?:[=!]=|=~|&&|\|\|)\s*$|(?:^|\s)\/[/*]|^\s*[\w.]+(?:Error|Exception):/.test(before) ||
  /^\s*(?:[=!]=|&&)/.test(after);

/** "_a_ = b + _c_", but not "F = *m* × *a*". */
const isVariable: Doubt = ({ before, after }) =>
  /[\w)\]]\s*(?:[+*/=<>]|\s-)\s*$/.test(before) || /^\s*[-+*/=<>]\s/.test(after);

/** "密码是*ab*": whoever types it must get it whole. In bold letters it is meant to be seen. */
const isSecret: Doubt = ({ before }) =>
  /(?:密码|[取提验].码|口令|暗号|账号|尾号|pass(?:word|code)?|pwd)[\s:：是为]*$/i.test(before);

/** "李**、王**", "李**和王**", "王**先生", "尾号**12和**34", "京A*****和京B*****" and "sk-****ab****", which hide something. */
const isHiding: Doubt = ({ marks, before, words }) =>
  /[\p{L}\p{N}-]$/u.test(before) &&
  (marks.length > 3 || /^(?:[、，。；：！？]|(?:先生|女士|小姐|老师|同学).)|.[和与及、]某?$|^[和与及、].$/.test(words));

const UNIT = '[省市区县镇乡村路街号栋楼室年月日时分秒元]';
const IS_UNIT = new RegExp(`^${UNIT}$`);
const BESIDE_UNIT = new RegExp(`${UNIT}\n|\n${UNIT}`);

/**
 * What somebody is to fill in, as the same letter behind both marks shows: "第*页，共*页" and "带*的必填，不带*的选填", but not
 * "非常**非常**非常". Units do too: "**年**月**日", but not "**年**度报告".
 */
const isForm: Doubt = ({ before, words, after }) =>
  (IS_UNIT.test(words) && BESIDE_UNIT.test(`${before}\n${after}`)) ||
  (/[^\0-\x7f]$/.test(before) && after[0] === words[0] && !after.startsWith(words));

/** "count(*)和sum(*)": the marks stand in brackets of their own. */
const isTorn: Doubt = ({ words, after }) =>
  /[([{（「『【《“][^)\]}）」』】》”]*$/.test(words) && /^[^([{（「『【《“]*[)\]}）」』】》”]/.test(after);

/** Little words. They show that a sentence goes on. */
const PARTICLE =
  '[不个为了会但使则即及可在地就将对已并应当很得把指是更最有的而能被要让请还这那都须从设令也又叫由本第等于和与\\p{sc=Hiragana}]';
const AFTER_PARTICLE = new RegExp(`${PARTICLE}$`, 'u');
const BEFORE_PARTICLE = new RegExp(`^${PARTICLE}`, 'u');

const STRESSED = /^(?:不.{0,2}|必须|从来|绝对|非常|十分|特别|完全|一定|已经|真[的正]?|千万|立刻|马上)$/;

/** "长*宽*高" and "王*和李*的", but not "这是*重点*内容". */
const isFactor: Doubt = ({ before, words, after }) =>
  /[\p{L}\d]$/u.test(before) &&
  /^[\p{L}\d]/u.test(after) &&
  (/^[和与或]/.test(words) || !(AFTER_PARTICLE.test(before) || BEFORE_PARTICLE.test(after) || STRESSED.test(words)));

/** "snake_case", "NEXT_DATA", "camelCase", and what Python and others write between double underscores. */
const NAME =
  /^(?:(?=\w*_)\w+|[A-Z]{2,}|[a-z]+[A-Z]\w*|all|author|call|class|debug|del|dict|dir(?:name)?|doc|enter|eq|exit|file(?:name)?|future|getattr|getitem|hash|import|init|iter|len|main|mocks|module|name|new|next|path|proto|pycache|repr|setattr|slots|snapshots|str|tests|typename|version)$/;

/** "f**k", "b***h and a***" and "a**b**c", but not "un**believable**". */
const isInWord: Doubt = ({ before, words, after }) =>
  [before.at(-1), words[0], words.at(-1), /\s/.test(words) ? 'a' : after[0]].every((edge) =>
    /[a-z\d]/i.test(edge ?? ''),
  );

/** "- ~~买牛奶~~" and "待办：~~交报告~~", where no sentence stands before the tildes that they could soften. */
const BEGINS = /(?:^\P{L}*|[\s"“([{（「『【《*_|\]:：,，、;；/+-])$/u;
/** "~~下班啦~~" and "~~生日快乐~~" */
const CHEERFUL =
  /^(?:谢谢|恭喜|祝[你大])|(?:[啦呀哦哟呢嘛啊哈嘿嘻咯哒]|快乐|愉快|开心|[早午晚]安|加油|谢谢|再见|拜拜)[！!～~。]*$/;
/** Behind "改到", "负责人是", "今晚吃" or "我" something has to follow. */
const HALF_SAID =
  /(?:(?:^|\P{L})[我你他她它]们?|[把被从由让找给为]|(?<!^|[我你也都还])在|(?<!^|[就可真也还不但])是|[改换调移推搬署发交选][到成给]|联系|(?<!好)[吃买用选])$/u;
const CLAUSE = /^[我你您他她它].|[了吗吧]$/;

const FIGURE =
  '[\\d.,:：%¥￥$€£一二三四五六七八九十两半万周星期今明后昨天早晚上下中午年月日号点分元円块楼层室座人个件次度-]';
const PERSON = '[小老阿王李张刘陈杨赵黄吴徐孙胡朱郭罗]';
/** "100元~~80", "3点~~4点", "周三~~周四" and "张三~~李四" */
const CORRECTED = new RegExp(
  [
    String.raw`^[¥￥$€£A-Za-z]?\d${FIGURE}*\n\s?[¥￥$€£A-Za-z]?\d`,
    String.raw`^${FIGURE}*(${FIGURE})\n\s?${FIGURE}*\1`,
    String.raw`^(周|星期)${FIGURE}+\n\s?\2`,
    String.raw`^${PERSON}.{1,3}\n\s?${PERSON}`,
  ].join('|'),
);
/** "周一~~周三周五~~周日" and "9点~~11点" */
const IN_SPAN = /[\d一二三四五六七八九十][月日号点时分楼层座]?$/;

/**
 * Many soften a sentence by tildes. Crossed out, "好消息~~项目过审了~~" would say the opposite. So behind a word only a
 * former price is struck, and what the next words can replace.
 */
const isSoftened: Doubt = ({ before, words, after }) => {
  if (BEGINS.test(before)) return CHEERFUL.test(words);
  const isFormerPrice = /[价価]格?$/.test(before) && /^[¥￥$€£]?[\d.,]+[元円块万]?$/.test(words);
  const isReplaced =
    CORRECTED.test(`${words}\n${after}`) ||
    (HALF_SAID.test(before) && !CLAUSE.test(words) && /^\s?[\p{L}\p{N}]/u.test(after));
  return IN_SPAN.test(before) || !(isFormerPrice || isReplaced);
};

/** The doubts about each kind of mark. */
const DOUBTS: Record<string, readonly Doubt[]> = {
  '*': [isInCommand, isInString, isHiding, isForm, isTorn, isInWord, isArgument, isInCode, isFactor, isSecret],
  '**': [isInString, isHiding, isForm, isTorn, isInWord],
  _: [
    isInCommand,
    isInString,
    isVariable,
    isArgument,
    isInCode,
    isSecret,
    ({ words }) => words.includes('_') && NAME.test(words),
  ],
  __: [isInString, isVariable, isSecret, ({ words }) => NAME.test(words)],
  '~~': [isInString, isSoftened, isSecret],
};
const EDGES: Record<string, Edges> = { '**': DOUBLE, '~~': STRUCK };

const MARKS = '*_~';

/** Whether the stretch, which begins and ends with its marks, is formatted by them. */
export function takeEffect(source: string, [start, end]: Range): boolean {
  // "***a***" has two pairs of marks, one in the other.
  const isMark = (at: number) => MARKS.includes(source[at] ?? ' ');
  let [from, to, first, last] = [start, end, start, end];
  while (isMark(from - 1)) from--;
  while (isMark(to)) to++;
  while (first < end && isMark(first)) first++;
  while (last > first && isMark(last - 1)) last--;
  const marked = {
    marks: source.slice(from, first),
    words: source.slice(first, last),
    ...lineAround(source, [from, to]),
  };
  const sign = source.charAt(start);
  const mark = source[start + 1] === sign && source[end - 2] === sign ? sign + sign : sign;
  if (DOUBTS[mark]?.some((isDoubtful) => isDoubtful(marked))) return false;
  const edges = EDGES[mark] ?? SINGLE;
  return (
    edges.before.test(marked.before) &&
    edges.first.test(marked.words) &&
    edges.last.test(marked.words.slice(-5)) &&
    (CHINESE_END.test(marked.words) || edges.after.test(marked.after))
  );
}

/** As much of a line as tells what it is. */
const LOOK_AT = 100;

export function lineAround(source: string, [start, end]: Range): Pick<Marked, 'before' | 'after'> {
  const [before = ''] = source
    .slice(Math.max(0, start - LOOK_AT), start)
    .split('\n')
    .slice(-1);
  const [after = ''] = source.slice(end, end + LOOK_AT).split('\n', 1);
  return { before, after };
}
