import type { LanguageRegistration } from 'shiki/types';
import { type GrammarName, grammarForSeq59, loadGrammar } from './grammars';
import type { HighlightLine } from './tokenise';

export interface HighlightRequest {
  id: number;
  code: string;
  language: GrammarName;
  grammar?: LanguageRegistration[];
}
export type HighlightAnswer = { id: number } & ({ lines: HighlightLine[] } | { error: string });

/** The rules of some languages can be held up for ever by code made for it. */
const longestWait = 10_000;

interface Waiting {
  resolve: (lines: HighlightLine[]) => void;
  reject: (reason: Error) => void;
}

let worker: Worker | undefined;
let lastId = 0;
const waiting = new Map<number, Waiting>();
const grammars = new Map<GrammarName, Promise<LanguageRegistration[]>>();
/** The languages that the running worker has been given. */
const known = new Set<GrammarName>();

function stopWorker(reason: string): void {
  worker?.terminate();
  worker = undefined;
  known.clear();
  const stopped = [...waiting.values()];
  waiting.clear();
  for (const { reject } of stopped) reject(new Error(reason));
}

function startWorker(): Worker {
  const started = new Worker(new URL('./highlight.worker.ts', import.meta.url), { type: 'module' });
  started.onmessage = ({ data }: MessageEvent<HighlightAnswer>) => {
    const asked = waiting.get(data.id);
    waiting.delete(data.id);
    if ('lines' in data) asked?.resolve(data.lines);
    else asked?.reject(new Error(data.error));
  };
  started.onerror = () => stopWorker('The highlighter has failed.');
  return started;
}

function readGrammar(language: GrammarName): Promise<LanguageRegistration[]> {
  const loaded = grammars.get(language) ?? loadGrammar(language);
  grammars.set(language, loaded);
  loaded.catch(() => grammars.delete(language));
  return loaded;
}

/** The coloured lines of a code, or null when its language has no rules. */
export async function highlightTokensSeq59(
  code: string,
  language: string,
): Promise<HighlightLine[] | null> {
  const name = grammarForSeq59(language);
  if (!name || name === 'text') return null;
  const grammar = await readGrammar(name);
  return new Promise((resolve, reject) => {
    worker ??= startWorker();
    const id = ++lastId;
    waiting.set(id, { resolve, reject });
    setTimeout(() => waiting.has(id) && stopWorker('The highlighter takes too long.'), longestWait);
    const request: HighlightRequest = { id, code, language: name };
    if (!known.has(name)) request.grammar = grammar;
    known.add(name);
    worker.postMessage(request);
  });
}
