import { MAIN_NOTE } from '../../../src/engine/memoryPaths';
import { foldText } from '../../../src/i18n/holdsText';
import { momentOf } from '../../base/words/timeZone';
import { type Engine, workspaceOf } from '../../context';
import { BUDGET, changeNote, findNote } from './memory';
import { addLine, dated, factsIn, hasLine } from './noteLines';

interface Topic {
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

/** Whether a bot has begun the note with one fact and then put others below it, line by line. */
function isHeapOfFacts({ text }: Topic, changes: Change[]): boolean {
  const first = changes.find(({ before }) => before === null);
  return (
    first !== undefined &&
    linesOf(first.after).length === 1 &&
    changes.every(({ actor }) => actor === 'bot') &&
    linesOf(text).every((line) => line.startsWith('- ') && factsIn(line).length === 1)
  );
}

/** Of whom a line speaks may stand in the name of its note alone. */
function withTopic(line: string, path: string): string {
  const words = line.slice('- '.length);
  const topic = path.slice('memory/'.length, -'.md'.length).replace(/[-_]+/g, ' ');
  const isNamed = foldText(words).includes(foldText(topic));
  return isNamed ? words : `${topic.charAt(0).toUpperCase()}${topic.slice(1)}: ${words}`;
}

/** Brings the short facts that lie in notes of their own into the main note, each with its day. Long
 * notes and those that the user has written in stay where they are. */
export function gatherFacts(engine: Engine): void {
  const topics = engine.db.all<Topic>(
    `SELECT accountId, botId, path, text, modifiedAt FROM notes JOIN bots ON bots.id = botId
      WHERE path LIKE 'memory/%' AND path NOT LIKE 'memory/log/%' AND length(text) <= 2000
      ORDER BY modifiedAt`,
  );
  for (const topic of topics) {
    const { botId, path, text, modifiedAt } = topic;
    const changes = engine.db.all<Change>(
      `SELECT at, actor, before, after FROM noteChanges WHERE botId = ? AND path = ? ORDER BY seq`,
      ...[botId, path],
    );
    if (!isHeapOfFacts(topic, changes)) continue;
    const w = workspaceOf(engine, topic.accountId);
    const dayOf = (line: string): string => {
      const added = changes.findLast(
        ({ before, after }) => linesOf(after).includes(line) && !linesOf(before).includes(line),
      );
      return momentOf(w, added?.at ?? modifiedAt)[0];
    };
    const main = linesOf(text).reduce(
      (note, line) => {
        const fact = withTopic(line, path);
        return hasLine(note, fact) ? note : addLine(note, dated(fact, dayOf(line)));
      },
      findNote(w, botId, MAIN_NOTE)?.text ?? '',
    );
    // Every conversation carries it; what would not fit there is found better where it is.
    if (Buffer.byteLength(main) > BUDGET.maxBytes) continue;
    w.db.transaction(() => {
      changeNote(w, botId, { path: MAIN_NOTE, text: main, actor: 'bot' });
      changeNote(w, botId, { path, text: null, actor: 'bot' });
    });
  }
}
