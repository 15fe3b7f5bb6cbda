import { MAIN_NOTE, topicPathFromName } from '../../../src/engine/memoryPaths';
import { addToLog } from '../../homes/memory/dailyLog';
import { changeNote, findNote, isLog, listNotes } from '../../homes/memory/memory';
import { addLine, correctLine, hasLine } from '../../homes/memory/noteLines';
import { hideVaultValues } from '../../homes/safe/secrets';
import type { Turn } from '../turn/turn';

export interface MemoryWish {
  /** What is to be known from now on; with `replaces` it may be empty. */
  fact: string;
  /** What was noted before and is wrong. */
  replaces?: string;
  /** A note of its own, or "log" for what was done today. */
  topic?: string;
}

/** Whether the bot's main note says this in a line of its own. */
export const isNoted = ({ w, botId }: Turn, fact: string): boolean =>
  hasLine(findNote(w, botId, MAIN_NOTE)?.text ?? '', hideVaultValues(w, fact.trim()));

/** Writes into the notes of a bot, and says what came of it. */
export function updateMemory(turn: Turn, { fact, replaces, topic }: MemoryWish): string {
  const { w, botId, threadId } = turn;
  const words = hideVaultValues(w, fact.trim());
  const write = (path: string, text: string) =>
    changeNote(w, botId, { path, text, actor: 'bot', threadId });
  const read = (path: string) => findNote(w, botId, path)?.text ?? '';

  if (replaces) {
    const others = listNotes(w, botId).map(({ path }) => path);
    for (const path of [MAIN_NOTE, ...others.filter((one) => one !== MAIN_NOTE && !isLog(one))]) {
      const text = correctLine(read(path), replaces, words);
      if (text === null) continue;
      write(path, text);
      return words ? 'Corrected.' : 'Forgotten.';
    }
    throw new Error('No single line says this. Read your notes and give the whole line.');
  }
  if (!words) throw new Error('Say what is to be noted.');
  if (topic === 'log') {
    addToLog(w, botId, words.replace(/\s+/g, ' '));
    return 'Noted in the log of today.';
  }
  const path = topic ? topicPathFromName(topic) : MAIN_NOTE;
  if (!path) throw new Error('Name the topic in Latin letters, such as "travel".');
  if (hasLine(read(path), words)) return 'This is noted already.';
  write(path, addLine(read(path), words));
  return 'Noted.';
}
