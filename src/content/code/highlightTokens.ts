/*
 * Sends code to a single shared worker and matches its answers to the waiting promises by id. The
 * worker starts with the first request and is replaced after a crash or timeout, which rejects
 * each request still pending. Grammars are loaded on this side, kept, and sent to each worker once
 * per language.
 */
import type { LanguageRegistration } from 'shiki/types';
import { type GrammarName, grammarForSeq59, loadGrammar } from './grammars';
import type { HighlightLine } from './syntaxColors';

export interface HighlightRequest {
  id: number;
  code: string;
  language: GrammarName;
  /**
   * Left out if the current worker has already been sent the grammar.
   */
  grammar?: LanguageRegistration[];
}
export type HighlightResponse = { id: number } & ({ lines: HighlightLine[] } | { error: string });

/**
 * Highlighting is stopped after this time, because malicious code can make some grammars run
 * forever.
 */
const highlightTimeoutMs = 10_000;

interface PendingRequest {
  resolve: (lines: HighlightLine[]) => void;
  reject: (reason: Error) => void;
}

let worker: Worker | undefined;
let lastId = 0;
const pendingRequests = new Map<number, PendingRequest>();
const grammars = new Map<GrammarName, Promise<LanguageRegistration[]>>();
/** The grammars that the current worker has already received. */
const sentGrammars = new Set<GrammarName>();

function stopWorker(reason: string): void {
  worker?.terminate();
  worker = undefined;
  // The next worker starts without grammars, so they have to be sent again.
  sentGrammars.clear();
  const cancelled = [...pendingRequests.values()];
  pendingRequests.clear();
  for (const { reject } of cancelled) reject(new Error(reason));
}

function startWorker(): Worker {
  const started = new Worker(new URL('./highlight.worker.ts', import.meta.url), { type: 'module' });
  started.onmessage = ({ data }: MessageEvent<HighlightResponse>) => {
    const request = pendingRequests.get(data.id);
    // Removing the request also disarms its timeout, which only acts on ids that are still
    // pending.
    pendingRequests.delete(data.id);
    if ('lines' in data) request?.resolve(data.lines);
    else request?.reject(new Error(data.error));
  };
  started.onerror = () => stopWorker('The highlighter has failed.');
  return started;
}

function getGrammar(language: GrammarName): Promise<LanguageRegistration[]> {
  const loaded = grammars.get(language) ?? loadGrammar(language);
  grammars.set(language, loaded);
  // Forgets a failed load, so that the next call tries again. The callers of this load still
  // receive the error through the returned promise.
  loaded.catch(() => grammars.delete(language));
  return loaded;
}

/** Returns the highlighted lines of the code, or null if the language has no grammar. */
export async function highlightTokensSeq59(
  code: string,
  language: string,
): Promise<HighlightLine[] | null> {
  const name = grammarForSeq59(language);
  if (!name || name === 'text') return null;
  const grammar = await getGrammar(name);
  return new Promise((resolve, reject) => {
    // From here to `postMessage` nothing is awaited, so the worker cannot be replaced between the
    // check for a sent grammar and the message.
    worker ??= startWorker();
    const id = ++lastId;
    pendingRequests.set(id, { resolve, reject });
    // The time runs from sending, so it includes waiting for earlier code in the worker. Stopping
    // also rejects the other pending requests, not just this one.
    setTimeout(
      () => pendingRequests.has(id) && stopWorker('The highlighter takes too long.'),
      highlightTimeoutMs,
    );
    const request: HighlightRequest = { id, code, language: name };
    if (!sentGrammars.has(name)) request.grammar = grammar;
    sentGrammars.add(name);
    worker.postMessage(request);
  });
}
