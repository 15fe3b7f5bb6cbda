import { countPart, type ImportContents } from '../../src/engine/migration/importContents';
import type { MigrationAgent } from '../../src/engine/migration/migrationDocument';
import type { RedactionCounter } from '../../src/engine/migration/redaction';
import { hashOf } from '../base/ids';
import type { Workspace } from '../context';
import { changeBot, requireBot } from '../workspaces/bots/bots';
import { deleteRoutine, listRoutines, type Routine } from '../workspaces/routines/routines';
import { EventRoutines } from './eventRoutines';
import {
  addImportedRoutine,
  type ImportedRoutineFields,
  readInstructions,
  readRoutine,
} from './importAgent';
import type { ScheduledRoutine } from './importedSchedules';
import { importSkills } from './importSkills';
import {
  type PartKey,
  type PartReceiver,
  type PartTarget,
  readPartNotes,
  receivePart,
  savePartNotes,
} from './receivedParts';

/** How many routines without a schedule are written together. They all become lines of one note. */
const EVENT_BATCH = 200;

function* importRoutineParts(w: Workspace, receiver: PartReceiver, routines: ScheduledRoutine[]) {
  const { botId, maker, earlierImport, contents } = receiver;
  if (routines.length === 0) return;
  const events = new EventRoutines(w, botId, maker);
  const own = new Map<string, Routine>();
  const idsByName = new Map<string, string>();
  const remember = (routine: Routine) => {
    own.set(routine.id, routine);
    idsByName.set(routine.name, routine.id);
    return routine.id;
  };
  for (const routine of listRoutines(w)) if (routine.botId === botId) remember(routine);
  const hashRoutine = ({ name, prompt, schedule }: ImportedRoutineFields) =>
    hashOf(JSON.stringify([name, prompt, schedule]));
  const target: PartTarget<ImportedRoutineFields> = {
    read(item) {
      const routine = own.get(item);
      if (routine) return { content: hashRoutine(routine), isOff: !routine.isEnabled };
      return events.has(item) ? { content: item, isOff: true } : undefined;
    },
    find(routine) {
      const item = routine.schedule ? idsByName.get(routine.name) : events.idOf(routine);
      const present = item === undefined ? undefined : target.read(item);
      if (!item || !present) return undefined;
      return { item, isSame: [item, hashRoutine(routine)].includes(present.content) };
    },
    add: (routine) =>
      routine.schedule ? remember(addImportedRoutine(w, botId, routine)) : events.add(routine),
    remove(item) {
      if (own.delete(item)) deleteRoutine(w, item);
      else events.remove(item);
    },
  };
  const counts = new Map<string, number>();
  for (const [index, one] of routines.entries()) {
    const routine = readRoutine(w, one);
    const count = (counts.get(routine.name) ?? 0) + 1;
    counts.set(routine.name, count);
    const name = count > 1 ? `${routine.name} ${count}` : routine.name;
    const version = hashOf(
      JSON.stringify([routine.prompt, one.schedule, one.schedule_cron, one.timezone]),
    );
    const part = { version, pieces: [routine] };
    const key = { botId, kind: 'routine', name } as const;
    countPart(contents.routines, yield* receivePart(w, key, part, target, earlierImport));
    if (events.isSaved || index % EVENT_BATCH === 0) {
      events.save();
      yield;
    }
  }
  events.save();
  yield;
}

/**
 * Sets the instructions if they still are as an earlier import has left them. The note about them
 * shows that the bot has notes of everything that it has received, so it comes last.
 */
function importInstructions(
  w: Workspace,
  { botId, earlierImport, contents }: PartReceiver,
  key: PartKey,
  wanted: string,
): void {
  const notes = readPartNotes(w, key);
  if (notes.length > 0 && !wanted) return;
  const current = requireBot(w, botId).settings.instructions ?? '';
  const version = hashOf(wanted);
  const isKnown = notes.some((note) => note.version === version);
  const isAsReceived =
    notes.length > 0
      ? notes.some(({ content }) => content === hashOf(current))
      : earlierImport === undefined && !current;
  const isNew = current !== wanted && isAsReceived && !isKnown;
  if (isNew) changeBot(w, botId, { instructions: wanted });
  const isThere = isNew || current === wanted || (isAsReceived && isKnown);
  if (isNew || notes.length === 0) {
    savePartNotes(w, key, version, isThere ? [{ item: 'instructions', content: version }] : []);
  }
  if (wanted) countPart(contents.instructions, isNew ? 'stored' : isThere ? 'known' : 'kept');
}

interface ReceivedAgent {
  agent: MigrationAgent;
  skills: Uint8Array[];
  maker: string;
  /** How the export was made. A bot can come from an archive and from a self-description. */
  channel: string;
  /** When an earlier version of the engine has imported the agent, without notes of its parts. */
  unnotedImport?: number;
}

/**
 * Adds the new and changed instructions, skills, documents and routines of an agent to its bot, and
 * counts them. They stay switched off until the user has checked them.
 */
export function* importParts(
  w: Workspace,
  botId: string,
  { agent, skills, maker, channel, unnotedImport }: ReceivedAgent,
  contents: ImportContents,
  secrets: RedactionCounter,
): Generator<undefined> {
  const key = { botId, kind: 'instructions', name: channel } as const;
  const hasNotes = readPartNotes(w, key).length > 0;
  const earlierImport = hasNotes ? undefined : unnotedImport;
  const receiver = { botId, maker, earlierImport, contents };
  yield* importSkills(w, receiver, skills, secrets);
  yield* importRoutineParts(w, receiver, agent.routines);
  importInstructions(w, receiver, key, readInstructions(agent));
  yield;
}
