/*
 * Gives the model tools to keep and read its own notes, and to propose facts for the memory that
 * all bots share. A proposal passes through two stages: `askFirst` either returns a card or null,
 * and `run` then does the rest. The proposal is stored in just one of them, by the card or,
 * without a card, by `run`. Both stages parse the raw input in the same way, so that secrets are
 * hidden before a fact is compared, shown or stored.
 */
import { CorrectingInput, type Fields, getText } from '../../base/http/input';
import { createCardText } from '../../base/texts/translatableText';
import { getHostedPlace } from '../../sharing/loan';
import { findNote, listNotes } from '../../workspaces/memory/memory';
import {
  addTeamEntry,
  listTeamMemory,
  readTeamFact,
  type TeamFact,
  teamKinds,
} from '../../workspaces/memory/teamMemory';
import { hideVaultValues } from '../../workspaces/vault/secrets';
import { findApprovalSource, requestToolApproval } from '../approvals/requestApproval';
import { formatNotePart, formatTeamMemory, TEAM_NOTE } from '../turn/formatMemory';
import type { Turn } from '../turn/turn';
import type { BuiltInTool } from './builtInTools';
import { updateMemory } from './updateMemory';

/**
 * `as const` keeps the literal type 'string', which would otherwise widen to any string.
 */
const text = { type: 'string' as const };

/**
 * An empty path lists the notes, and the path of the team note gives the shared memory, which is
 * formatted on request instead of being looked up among the notes.
 */
function readNote(turn: Turn, path: string, from: number): string {
  const { w, botId } = turn;
  if (!path) {
    const notes = listNotes(w, botId).map((note) => `- ${note.path} (${note.bytes} bytes)`);
    return notes.join('\n') || 'There are no notes yet.';
  }
  const note = path === TEAM_NOTE ? formatTeamMemory(turn) : findNote(w, botId, path)?.text;
  // Compares with undefined because an empty note exists too: it gets the answer below instead of
  // an error.
  if (note === undefined) throw new Error(`There is no note ${path}.`);
  return formatNotePart(note, { path, from }) || 'There is nothing there.';
}

/**
 * Turns the model's input into a fact. An unknown kind becomes 'term', but a missing name or
 * detail throws, since nothing useful could be stored.
 */
function parseTeamFact({ w }: Turn, input: Fields): TeamFact {
  const kind = teamKinds.find((one) => one === input.kind) ?? 'term';
  const [name, detail] = [getText(input, 'name'), getText(input, 'detail')];
  if (!name || !detail) throw new Error('Give a name and what should be known about it.');
  // Vault values are replaced first, so they reach neither the card nor the shared memory.
  const fact = { kind, name: hideVaultValues(w, name), detail: hideVaultValues(w, detail) };
  return readTeamFact(new CorrectingInput(fact));
}

/**
 * The kind is not compared: the same name and detail under another kind count as known. Any other
 * difference in the wording makes a new fact.
 */
const isTeamFactKnown = (turn: Turn, { name, detail }: TeamFact): boolean =>
  listTeamMemory(turn.w).some((entry) => entry.name === name && entry.detail === detail);

/**
 * Builds the card that proposes a fact for the shared memory of all bots. The proposal is also
 * stored there, so the user can decide later.
 */
export function makeTeamFactCard({ w }: Turn, fact: TeamFact) {
  // Stores the proposal on each call. The id of the entry becomes the id of the request, which
  // ties the card to that entry.
  const requestId = addTeamEntry(w, fact, 'proposed');
  return {
    ...createCardText(
      w,
      { text: 'Should all bots know this: {name}?', values: { name: fact.name } },
      fact.detail,
    ),
    tool: 'propose_team_memory',
    teamMemoryRequest: fact,
    requestId,
  };
}

export const memoryTools: BuiltInTool[] = [
  {
    name: 'memory_update',
    description:
      'Notes a lasting fact about the user or their wishes, so that it is known in every later conversation. One short sentence for each fact; it is kept with its date. With "replaces" it corrects what a line of your notes says, everywhere; an empty fact then removes that. A long text goes into a note of its own, which is read only when it helps: name its "topic" in Latin letters. The topic "log" is for what was done today. Never for secrets.',
    parameters: { fact: text, replaces: text, topic: text },
    required: ['fact'],
    // A deleted fact is shown with a minus sign.
    describeStep: (input) => getText(input, 'fact') || `− ${getText(input, 'replaces')}`,
    run: (turn, input) =>
      updateMemory(turn, {
        fact: getText(input, 'fact'),
        replaces: getText(input, 'replaces'),
        topic: getText(input, 'topic'),
      }),
  },
  {
    name: 'memory_read',
    isReading: true,
    description:
      'Reads one of your notes by its path, from a line on if you like. Without a path it lists them.',
    parameters: { path: text, line: { type: 'integer' } },
    required: [],
    describeStep: (input) => getText(input, 'path'),
    // A missing or unreadable line number becomes NaN and then 1, as does 0. A negative one is
    // raised to 1, and 2.7 becomes 2.
    run: (turn, input) =>
      readNote(turn, getText(input, 'path'), Math.max(1, Math.floor(Number(input.line)) || 1)),
  },
  {
    name: 'propose_team_memory',
    description:
      'Proposes something that all bots of the workspace should know: a person, a place, a decision or a term. It applies once the user has accepted it. Never for secrets.',
    parameters: { kind: { type: 'string', enum: [...teamKinds] }, name: text, detail: text },
    required: ['kind', 'name', 'detail'],
    describeStep: (input) => getText(input, 'name'),
    // Null lets `run` continue without a question. Invalid input throws here, before anything is
    // stored.
    askFirst(turn, input, call) {
      const fact = parseTeamFact(turn, input);
      // In rooms, and if the bot may act without asking, the proposal is only stored and the bot
      // continues. The user still has to accept it.
      const isFree =
        getHostedPlace(turn) === 'room' || findApprovalSource(turn, 'propose_team_memory');
      // Must come before the card is made, because making it already stores the proposal. A known
      // fact would otherwise be stored twice.
      if (isTeamFactKnown(turn, fact) || isFree) return null;
      return { ...requestToolApproval(turn, makeTeamFactCard(turn, fact)), call };
    },
    run(turn, input, agreed) {
      // The card has stored the entry, so adding it here would create a second one.
      if (agreed) return 'The user has accepted it: all bots know it now.';
      const fact = parseTeamFact(turn, input);
      // `askFirst` returns null for known facts as well as for free proposals, so they have to be
      // told apart again here.
      if (isTeamFactKnown(turn, fact)) return 'This is already there.';
      addTeamEntry(turn.w, fact, 'proposed');
      return 'Proposed. It applies once the user accepts it in the team memory.';
    },
  },
];
