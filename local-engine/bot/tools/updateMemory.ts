import { MAIN_NOTE, topicPathFromName } from '../../../src/engine/memoryPaths';
import { localDateTimeOf } from '../../base/texts/timeZone';
import { addToLog } from '../../workspaces/memory/dailyLog';
import { changeNote, findNote, isLog, listNotes } from '../../workspaces/memory/memory';
import {
  addDate,
  addLine,
  extractFacts,
  findMatchingLine,
  findSimilarLines,
  indexLines,
  replaceLine,
} from '../../workspaces/memory/noteLines';
import { hideVaultValues } from '../../workspaces/vault/secrets';
import type { Turn } from '../turn/turn';

export interface MemoryUpdate {
  /** The new fact. It may be empty if `replaces` is set: the old fact is then deleted. */
  fact: string;
  /** The outdated line to replace. */
  replaces?: string;
  /** The name of a separate note for long texts, or "log" for the log of today. */
  topic?: string;
}

/** Returns whether the main note already contains this fact as a line. */
export const isFactKnown = ({ w, botId }: Turn, fact: string): boolean =>
  indexLines(findNote(w, botId, MAIN_NOTE)?.text ?? '')(hideVaultValues(w, fact.trim()));

const getToday = ({ w }: Turn): string => localDateTimeOf(w, w.clock.now())[0];

/** Replaces a fact in every note that contains it. */
function correctFact(turn: Turn, old: string, fact: string): string {
  const { w, botId, threadId } = turn;
  const others = listNotes(w, botId).filter(({ path }) => path !== MAIN_NOTE && !isLog(path));
  const notes = [MAIN_NOTE, ...others.map(({ path }) => path)].map((path) => ({
    path,
    before: findNote(w, botId, path)?.text ?? '',
  }));
  const texts = notes.map(({ before }) => before);
  const line = findMatchingLine(texts, old);
  if (!line) throw new Error('No single line says this. Read your notes and give the whole line.');
  for (const { path, before } of notes) {
    const isMain = path === MAIN_NOTE;
    const after = replaceLine(before, line, isMain ? addDate(fact, getToday(turn)) : fact);
    const text = after.trim() || isMain ? after : null;
    if (after !== before) changeNote(w, botId, { path, text, actor: 'bot', threadId });
  }
  return fact ? 'Corrected.' : 'Forgotten.';
}

/** Adds short facts as lines of the main note, which is part of every conversation. */
function addFacts({ w, botId, threadId }: Turn, facts: string[], day: string): string {
  const main = findNote(w, botId, MAIN_NOTE)?.text ?? '';
  const hasLine = indexLines(main);
  const newFacts = facts.filter((fact) => !hasLine(fact));
  if (newFacts.length === 0) return 'This is already in your notes.';
  const text = newFacts.reduce((note, fact) => addLine(note, addDate(fact, day)), main);
  changeNote(w, botId, { path: MAIN_NOTE, text, actor: 'bot', threadId });
  const similar = new Set(findSimilarLines(main, newFacts));
  if (similar.size === 0) return 'Noted.';
  const lines = [...similar].join('\n');
  return `Noted. Your notes also say this; use "replaces" to correct what is no longer true:\n${lines}`;
}

/** Updates the notes of a bot. Returns a result for the model. */
export function updateMemory(turn: Turn, { fact, replaces, topic }: MemoryUpdate): string {
  const { w, botId, threadId } = turn;
  const text = hideVaultValues(w, fact.trim());
  if (replaces) return correctFact(turn, replaces, text);
  if (!text) throw new Error('Say what to note.');
  if (topic === 'log') {
    addToLog(w, botId, text.replace(/\s+/g, ' '));
    return "Noted in today's log.";
  }
  const facts = extractFacts(text);
  if (facts.length > 0) return addFacts(turn, facts, getToday(turn));
  const path = topic ? topicPathFromName(topic) : MAIN_NOTE;
  if (!path) throw new Error('Name the topic in Latin letters, such as "travel".');
  const before = findNote(w, botId, path)?.text ?? '';
  if (before.includes(text)) return 'This is already in your notes.';
  changeNote(w, botId, { path, text: addLine(before, text), actor: 'bot', threadId });
  return 'Noted.';
}
