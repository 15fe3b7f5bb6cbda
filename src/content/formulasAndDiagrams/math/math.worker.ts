/*
 * Connects `renderFormulaHtml` to the worker's message queue.
 */
import { serveWorkerQueue } from '../createWorkerQueue';
import { renderFormulaHtml } from './renderFormulaHtml';

serveWorkerQueue(renderFormulaHtml);
