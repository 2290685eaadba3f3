// Everything about formulas, the typesetter included. It is fetched when a text first may hold one.
import rehypeKatex from 'rehype-katex';
import remarkMath from 'remark-math';
import type { Steps } from '@/framework/markdown/steps';
import { dashesAsRulePlugin, rawHtmlAsTextPlugin } from '../messageSteps';
import { chatSteps } from '../reading/chatSteps';
import { guardMarkdownMathPlugin, guardMathFencePlugin, mathErrorToTextPlugin } from './guards';
import { TYPESETTER_OPTIONS } from './renderedLength';
import { bracketScanPlugin, mathScanPlugin } from './scan';
// Formulas are copied as they were typed.
import '../../clipboard/selection';
import 'katex/dist/katex.min.css';
import './math.css';

export const CHAT_STEPS: Steps = chatSteps(bracketScanPlugin, mathScanPlugin);

export const SINGLE_DOLLAR_STEPS: Steps = [
  rawHtmlAsTextPlugin,
  dashesAsRulePlugin,
  remarkMath,
  guardMarkdownMathPlugin,
];

export const TYPESET_STEPS: Steps = [guardMathFencePlugin, [rehypeKatex, TYPESETTER_OPTIONS], mathErrorToTextPlugin];
