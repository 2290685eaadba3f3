/*
 * Runs colourLines in a worker, so that highlighting doesn't hold up the page.
 */
import { answerWith } from '../worker/answerWith';
import { colourLines } from './colourLines';

answerWith(colourLines);
