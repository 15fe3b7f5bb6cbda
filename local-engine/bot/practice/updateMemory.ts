import { MAIN_NOTE, topicPathFromName } from '../../../src/engine/memoryPaths';
import { momentOf } from '../../base/words/timeZone';
import { addToLog } from '../../homes/memory/dailyLog';
import { changeNote, findNote, isLog, listNotes } from '../../homes/memory/memory';
import {
  addLine,
  correctLine,
  dated,
  factsIn,
  findAlike,
  findMeant,
  hasLine,
} from '../../homes/memory/noteLines';
import { hideVaultValues } from '../../homes/safe/secrets';
import type { Turn } from '../turn/turn';

export interface MemoryWish {
  /** What is to be known from now on; with `replaces` it may be empty. */
  fact: string;
  /** What was noted before and is wrong. */
  replaces?: string;
  /** Where a long text stands, or "log" for what was done today. */
  topic?: string;
}

/** Whether the bot's main note says this in a line of its own. */
export const isNoted = ({ w, botId }: Turn, fact: string): boolean =>
  hasLine(findNote(w, botId, MAIN_NOTE)?.text ?? '', hideVaultValues(w, fact.trim()));

const today = ({ w }: Turn): string => momentOf(w, w.clock.now())[0];

/** Puts a fact in the place of an old one, wherever that stands. */
function correct(turn: Turn, old: string, fact: string): string {
  const { w, botId, threadId } = turn;
  const others = listNotes(w, botId).filter(({ path }) => path !== MAIN_NOTE && !isLog(path));
  const notes = [MAIN_NOTE, ...others.map(({ path }) => path)].map((path) => ({
    path,
    before: findNote(w, botId, path)?.text ?? '',
  }));
  const texts = notes.map(({ before }) => before);
  const meant = findMeant(texts, old);
  if (!meant) throw new Error('No single line says this. Read your notes and give the whole line.');
  for (const { path, before } of notes) {
    const isMain = path === MAIN_NOTE;
    const after = correctLine(before, meant, isMain ? dated(fact, today(turn)) : fact);
    const text = after.trim() || isMain ? after : null;
    if (after !== before) changeNote(w, botId, { path, text, actor: 'bot', threadId });
  }
  return fact ? 'Corrected.' : 'Forgotten.';
}

/** Short facts are lines of the main note, which every conversation knows. */
function noteFacts({ w, botId, threadId }: Turn, facts: string[], day: string): string {
  const main = findNote(w, botId, MAIN_NOTE)?.text ?? '';
  const news = facts.filter((fact) => !hasLine(main, fact));
  if (news.length === 0) return 'This is noted already.';
  const text = news.reduce((note, fact) => addLine(note, dated(fact, day)), main);
  changeNote(w, botId, { path: MAIN_NOTE, text, actor: 'bot', threadId });
  const alike = new Set(news.flatMap((fact) => findAlike(main, fact)));
  if (alike.size === 0) return 'Noted.';
  const lines = [...alike].join('\n');
  return `Noted. Your notes say this as well; correct with "replaces" what no longer holds:\n${lines}`;
}

/** Writes into the notes of a bot, and says what came of it. */
export function updateMemory(turn: Turn, { fact, replaces, topic }: MemoryWish): string {
  const { w, botId, threadId } = turn;
  const words = hideVaultValues(w, fact.trim());
  if (replaces) return correct(turn, replaces, words);
  if (!words) throw new Error('Say what is to be noted.');
  if (topic === 'log') {
    addToLog(w, botId, words.replace(/\s+/g, ' '));
    return 'Noted in the log of today.';
  }
  const facts = factsIn(words);
  if (facts.length > 0) return noteFacts(turn, facts, today(turn));
  const path = topic ? topicPathFromName(topic) : MAIN_NOTE;
  if (!path) throw new Error('Name the topic in Latin letters, such as "travel".');
  const before = findNote(w, botId, path)?.text ?? '';
  if (before.includes(words)) return 'This is noted already.';
  changeNote(w, botId, { path, text: addLine(before, words), actor: 'bot', threadId });
  return 'Noted.';
}
