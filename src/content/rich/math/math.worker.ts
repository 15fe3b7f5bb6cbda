/*
 * Answers the queue of renderMath.ts with formulaHtml, off the page's main thread.
 */
import { answerQueue } from '../createWorkerQueue';
import { formulaHtml } from './formulaHtml';

answerQueue(formulaHtml);
