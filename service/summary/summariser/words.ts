/** Chinese text as pairs of characters, which need no dictionary; all else as words. */
const WORDS = /\d+(?:[.:]\d+)+|\p{Script=Han}+|[[\p{L}\p{N}]--\p{Script=Han}]+/gv;
const HAN = /\p{Script=Han}/u;

/** Words that say nothing of a subject, "summarise" among them, since every request has it. */
const EMPTY_WORDS = new Set(
  `the and for are was were you your our with that this these those have has had will would can could should from they
  them there then than when what who why how about into over not but all any its his her she him out one just like
  more most some very too also here been being does did done get got let make made please give me my
  summary summarize summarise summarized write tell list show key main point
  总结 结一 一下 帮我 我们 你们 他们 这个 那个 什么 怎么 可以 请帮 关于 内容 主要`.split(/\s+/),
);

function* termsIn(text: string): Generator<string> {
  for (const [word] of text.toLowerCase().matchAll(WORDS)) {
    if (!HAN.test(word)) yield word.length > 3 ? word.replace(/(?<!s)s$/, '') : word;
    else if (word.length === 1) yield word;
    else for (let index = 0; index + 2 <= word.length; index++) yield word.slice(index, index + 2);
  }
}

/** The words by which two texts can be seen to speak of the same thing. */
export function subjectWords(text: string): Set<string> {
  return new Set([...termsIn(text)].filter((term) => !EMPTY_WORDS.has(term) && (term.length > 2 || HAN.test(term))));
}

export function sharedWords(some: Set<string>, others: Set<string>): number {
  let shared = 0;
  for (const word of some) if (others.has(word)) shared++;
  return shared;
}
