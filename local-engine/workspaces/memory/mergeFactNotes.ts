import { MAIN_NOTE } from '../../../src/engine/memoryPaths';
import { normalizeForSearch } from '../../../src/i18n/includesText';
import { localDateTimeOf } from '../../base/texts/timeZone';
import type { Engine, Workspace } from '../../context';
import { guardRow } from '../threads/guardRow';
import { changeNote, findNote, MAIN_NOTE_LIMIT } from './memory';
import { addDate, addLine, extractFacts, indexLines } from './noteLines';

interface TopicNote {
  accountId: string;
  botId: string;
  path: string;
  text: string;
  modifiedAt: number;
}

interface Change {
  at: number;
  actor: string;
  before: string | null;
  after: string | null;
}

const linesOf = (text: string | null) => (text ?? '').split('\n').filter((line) => line.trim());

/** Whether the bot created the note with a single fact and has only added others, line by line. */
function isListOfFacts({ text }: TopicNote, changes: Change[]): boolean {
  const first = changes.find(({ before }) => before === null);
  return (
    first !== undefined &&
    linesOf(first.after).length === 1 &&
    changes.every(({ actor }) => actor === 'bot') &&
    linesOf(text).every((line) => line.startsWith('- ') && extractFacts(line).length === 1)
  );
}

/**
 * Adds the name of the note to a line that does not mention it. Without the name, the line might
 * not say what it is about.
 */
function addTopic(line: string, path: string): string {
  const text = line.slice('- '.length);
  const topic = path.slice('memory/'.length, -'.md'.length).replace(/[-_]+/g, ' ');
  const isNamed = normalizeForSearch(text).includes(normalizeForSearch(topic));
  return isNamed ? text : `${topic.charAt(0).toUpperCase()}${topic.slice(1)}: ${text}`;
}

function mergeNote(w: Workspace, topic: TopicNote): void {
  const { botId, path, text, modifiedAt } = topic;
  const changes = w.db.all<Change>(
    `SELECT at, actor, before, after FROM noteChanges WHERE botId = ? AND path = ? ORDER BY seq`,
    ...[botId, path],
  );
  if (!isListOfFacts(topic, changes)) return;
  const dayOf = (line: string): string => {
    const added = changes.findLast(
      ({ before, after }) => linesOf(after).includes(line) && !linesOf(before).includes(line),
    );
    return localDateTimeOf(w, added?.at ?? modifiedAt)[0];
  };
  const main = linesOf(text).reduce(
    (note, line) => {
      const fact = addTopic(line, path);
      return indexLines(note)(fact) ? note : addLine(note, addDate(fact, dayOf(line)));
    },
    findNote(w, botId, MAIN_NOTE)?.text ?? '',
  );
  // Conversations contain the main note only up to this limit. Facts beyond it would be harder
  // to find there than in a note of their own.
  if (Buffer.byteLength(main) > MAIN_NOTE_LIMIT.maxBytes) return;
  w.db.transaction(() => {
    changeNote(w, botId, { path: MAIN_NOTE, text: main, actor: 'bot' });
    changeNote(w, botId, { path, text: null, actor: 'bot' });
  });
}

/**
 * Moves short facts from separate notes into the main note, each with its date. Long notes and
 * notes that the user has edited stay as they are.
 */
export function mergeFactNotes(engine: Engine): void {
  const topics = engine.db.all<TopicNote>(
    `SELECT accountId, botId, path, text, modifiedAt FROM notes JOIN bots ON bots.id = botId
      WHERE path LIKE 'memory/%' AND path NOT LIKE 'memory/log/%' AND length(text) <= 2000
      ORDER BY modifiedAt`,
  );
  for (const topic of topics) guardRow(engine, topic, (w) => mergeNote(w, topic));
}
