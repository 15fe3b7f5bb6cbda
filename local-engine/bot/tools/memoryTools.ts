import { type Fields, textIn } from '../../base/http/input';
import { cardWords } from '../../base/words/wording';
import { findNote, listNotes } from '../../homes/memory/memory';
import {
  addTeamEntry,
  listTeamMemory,
  type TeamFact,
  teamKinds,
} from '../../homes/memory/teamMemory';
import { hideVaultValues } from '../../homes/safe/secrets';
import { withinOf } from '../../sharing/loan';
import { askForCard, whoAllows } from '../asking/permission';
import { updateMemory } from '../practice/updateMemory';
import { describeTeam, TEAM, tellPart } from '../turn/tellOfMemory';
import type { Turn } from '../turn/turn';
import type { OwnTool } from './tools';

const text = { type: 'string' as const };

function readNote(turn: Turn, path: string, from: number): string {
  const { w, botId } = turn;
  if (!path) {
    const notes = listNotes(w, botId).map((note) => `- ${note.path} (${note.bytes} bytes)`);
    return notes.join('\n') || 'There are no notes yet.';
  }
  const note = path === TEAM ? describeTeam(turn) : findNote(w, botId, path)?.text;
  if (note === undefined) throw new Error(`There is no note ${path}.`);
  return tellPart(note, { path, from }) || 'Nothing stands there.';
}

function readFact({ w }: Turn, input: Fields): TeamFact {
  const kind = teamKinds.find((one) => one === input.kind) ?? 'term';
  const [name, detail] = [textIn(input, 'name'), textIn(input, 'detail')];
  if (!name || !detail) throw new Error('Give a name and what is to be known of it.');
  return {
    kind,
    name: hideVaultValues(w, name).slice(0, 120),
    detail: hideVaultValues(w, detail).slice(0, 2000),
  };
}

const isKnown = (turn: Turn, { name, detail }: TeamFact): boolean =>
  listTeamMemory(turn.w).some((entry) => entry.name === name && entry.detail === detail);

/** The card that asks whether all bots shall know something. It waits in the memory of the team as
 * well, where the user may decide later. */
export function proposeFact({ w }: Turn, fact: TeamFact) {
  const requestId = addTeamEntry(w, fact, 'proposed');
  return {
    ...cardWords(
      w,
      { text: 'Shall all bots know this: {name}?', values: { name: fact.name } },
      fact.detail,
    ),
    tool: 'propose_team_memory',
    teamMemoryRequest: fact,
    requestId,
  };
}

export const memoryTools: OwnTool[] = [
  {
    name: 'memory_update',
    description:
      'Notes a lasting fact about the user or their wishes, so that it is known in every later conversation. One short sentence for each fact; it is kept with its date. With "replaces" it corrects what a line of your notes says, everywhere; an empty fact then removes that. A long text goes into a note of its own, which is read only when it helps: name its "topic" in Latin letters. The topic "log" is for what was done today. Never for secrets.',
    fields: { fact: text, replaces: text, topic: text },
    needed: ['fact'],
    // What is struck out reads as such.
    detail: (input) => textIn(input, 'fact') || `− ${textIn(input, 'replaces')}`,
    work: (turn, input) =>
      updateMemory(turn, {
        fact: textIn(input, 'fact'),
        replaces: textIn(input, 'replaces'),
        topic: textIn(input, 'topic'),
      }),
  },
  {
    name: 'memory_read',
    isReading: true,
    description:
      'Reads one of your notes by its path, from a line on if you like. Without a path it lists them.',
    fields: { path: text, line: { type: 'integer' } },
    needed: [],
    detail: (input) => textIn(input, 'path'),
    work: (turn, input) =>
      readNote(turn, textIn(input, 'path'), Math.max(1, Math.floor(Number(input.line)) || 1)),
  },
  {
    name: 'propose_team_memory',
    description:
      'Proposes something that all bots of the workspace should know: a person, a place, a decision or a term. It holds once the user has accepted it. Never for secrets.',
    fields: { kind: { type: 'string', enum: [...teamKinds] }, name: text, detail: text },
    needed: ['kind', 'name', 'detail'],
    detail: (input) => textIn(input, 'name'),
    ask(turn, input, call) {
      const fact = readFact(turn, input);
      // A bot that may work on its own is not held up, and still accepts nothing itself.
      const isFree = withinOf(turn) === 'room' || whoAllows(turn, 'propose_team_memory');
      if (isKnown(turn, fact) || isFree) return null;
      return { ...askForCard(turn, proposeFact(turn, fact)), call };
    },
    work(turn, input, agreed) {
      if (agreed) return 'The user has accepted it: all bots know it now.';
      const fact = readFact(turn, input);
      if (isKnown(turn, fact)) return 'This stands there already.';
      addTeamEntry(turn.w, fact, 'proposed');
      return 'Proposed. It holds once the user accepts it in the memory of the team.';
    },
  },
];
