import { codeTokenCache } from './codeTokenCache';
import { grammarForSeq59 } from './grammars';
import { highlightTokensSeq59 } from './highlightTokens';

interface Job {
  key: string;
  code: string;
  language: string;
}

const jobs: Job[] = [];
let isRunning = false;
const leastIdleTime = 10;

/** Colours a code and remembers the result for every block that shows the same. */
export async function highlight({ key, code, language }: Job): Promise<void> {
  if (codeTokenCache.has(key)) return;
  const grammar = grammarForSeq59(language);
  const hasColours = grammar !== undefined && grammar !== 'text';
  const tokens = hasColours ? await highlightTokensSeq59(code, language) : null;
  codeTokenCache.set(key, { tokens, size: code.length });
}

function whenIdle(run: () => void): void {
  if (typeof requestIdleCallback !== 'function') {
    setTimeout(run, 50);
    return;
  }
  requestIdleCallback((deadline) =>
    deadline.timeRemaining() < leastIdleTime ? whenIdle(run) : run(),
  );
}

function runNext(): void {
  isRunning = jobs.length > 0;
  if (!isRunning) return;
  whenIdle(async () => {
    const job = jobs.shift();
    if (job) await highlight(job).catch(() => undefined);
    runNext();
  });
}

/** Colours a code that nobody sees yet when the page has time. Gives back how to take it back. */
export function queueHighlight(key: string, code: string, language: string): () => void {
  const job: Job = { key, code, language };
  jobs.push(job);
  if (!isRunning) runNext();
  return () => {
    const at = jobs.indexOf(job);
    if (at >= 0) jobs.splice(at, 1);
  };
}
