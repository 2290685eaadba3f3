/*
 * Answers whether a text matches a pattern, off the page's thread.
 */
import { answerWith } from '@/preview/worker/answerWith';
import type { PatternQuestion } from './tryPatterns';

// No anchors are added: `b` accepts `abc`.
answerWith(({ pattern, text }: PatternQuestion) => new RegExp(pattern).test(text));
