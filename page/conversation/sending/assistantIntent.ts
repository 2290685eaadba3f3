const INTENTS = [
  ['summary', /总结|摘要|概括|summariz|summary/i],
  ['analysis', /分析|解读|analyz|analysis/i],
  [
    'code_gen',
    /```|写[段个一]?代码|代码实现|生成代码|帮我(写|实现).*(函数|方法|代码|脚本)|报错|编译|\b(debug|function|class|def)\b/is,
  ],
  ['qa', /[?？]/],
] as const;

/** What a question to an assistant is about. Only this tag is reported, never the text. */
export function classifyAssistantIntentText(text: string): (typeof INTENTS)[number][0] | 'other' {
  return INTENTS.find(([, pattern]) => pattern.test(text))?.[0] ?? 'other';
}
