/*
 * Answers requests to this worker with parseWorkbook's result.
 */
import { answerWith } from '../worker/answerWith';
import { parseWorkbook } from './parseWorkbook';

answerWith(parseWorkbook);
