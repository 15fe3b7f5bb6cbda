/*
 * Fills the token cache, either at once through `highlight` or in idle time through a queue that
 * handles one job after another. Both ways store the result under the key given by the caller.
 */
import { codeTokenCache } from './codeTokenCache';
import { grammarForSeq59 } from './grammars';
import { highlightTokensSeq59 } from './highlightTokens';

interface HighlightJob {
  key: string;
  code: string;
  language: string;
}

const jobs: HighlightJob[] = [];
/**
 * True from the moment a job is scheduled until the queue is empty, so that a new job does not
 * start a second chain.
 */
let isRunning = false;
const minIdleTimeMs = 10;

/** Highlights the code and caches the result. */
export async function highlight({ key, code, language }: HighlightJob): Promise<void> {
  if (codeTokenCache.has(key)) return;
  const grammar = grammarForSeq59(language);
  const isHighlightable = grammar !== undefined && grammar !== 'text';
  const tokens = isHighlightable ? await highlightTokensSeq59(code, language) : null;
  // Reached only on success: after a rejection nothing is cached, and a later call tries again.
  codeTokenCache.set(key, { tokens, size: code.length });
}

function runWhenIdle(run: () => void): void {
  if (typeof requestIdleCallback !== 'function') {
    setTimeout(run, 50);
    return;
  }
  // Waits for another idle period if less than 10 ms remain in this one.
  requestIdleCallback((deadline) =>
    deadline.timeRemaining() < minIdleTimeMs ? runWhenIdle(run) : run(),
  );
}

function runNext(): void {
  isRunning = jobs.length > 0;
  if (!isRunning) return;
  runWhenIdle(async () => {
    const job = jobs.shift();
    // A failed job is dropped, so that the jobs behind it still run.
    if (job) await highlight(job).catch(() => undefined);
    runNext();
  });
}

/**
 * Highlights code in idle time, before it is visible. Returns a function that removes it from the
 * queue.
 */
export function queueHighlight(key: string, code: string, language: string): () => void {
  const job: HighlightJob = { key, code, language };
  jobs.push(job);
  if (!isRunning) runNext();
  return () => {
    // Looks for this very object, so an equal job queued by another caller stays. A job that has
    // already started is no longer in the list and runs on.
    const at = jobs.indexOf(job);
    if (at >= 0) jobs.splice(at, 1);
  };
}
