import type { Steps } from '@/framework/markdown/steps';
import { dashesAsRulePlugin } from '../messageSteps';
import { alignedBlanksPlugin } from './alignedBlanks';
import { chatReadingPlugin } from './chatReading';
import { closedFencesPlugin } from './closedFences';
import { quotationEndsPlugin } from './quotationEnds';
import { settleSignsPlugin, typedSignsPlugin } from './typedSigns';

/** How a message is read. Formulas are found while their backslashes are still there. */
export const chatSteps = (...formulas: Steps): Steps => [
  typedSignsPlugin,
  quotationEndsPlugin,
  closedFencesPlugin,
  dashesAsRulePlugin,
  chatReadingPlugin,
  ...formulas,
  settleSignsPlugin,
  alignedBlanksPlugin,
];
