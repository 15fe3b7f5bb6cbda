import { countPart, noteShortened } from '../../src/engine/migration/importContents';
import { collapseText, cutText } from '../../src/engine/migration/text';
import { createTextHasher, readLineText, readRoutineText } from '../base/database/importedTexts';
import type { Workspace } from '../context';
import { findNote } from '../workspaces/memory/memory';
import { createRoutine } from '../workspaces/routines/routines';
import type { Schedule } from '../workspaces/routines/schedule';
import { hasReceived, notePart, type PartReceiver } from './importedParts';
import { hasNextRun, readImportedSchedule, type ScheduledRoutine } from './importedSchedules';
import { MAX_LINE_LENGTH, writeTopic } from './startingMemory';

const MAX_PROMPT_LENGTH = 20_000;
/** How many routines without a schedule are written together. They all become lines of one note. */
const EVENT_BATCH = 200;

interface ReadRoutine {
  name: string;
  prompt: string;
  /** Absent if an event started the routine. */
  schedule?: Schedule;
  /** Describes the routine in a note. */
  line: string;
  /** By this text, later imports recognise the routine. */
  text: string;
}

export function readRoutine(w: Workspace, routine: ScheduledRoutine): ReadRoutine {
  const prompt = cutText(routine.prompt.trim(), MAX_PROMPT_LENGTH);
  const schedule = prompt ? readImportedSchedule(w, routine) : undefined;
  const name = collapseText(cutText(routine.name.trim(), 80));
  const details = prompt && ` — ${prompt.replace(/\s+/g, ' ')}`;
  const line = `- **${name}**${details}`.slice(0, MAX_LINE_LENGTH);
  const text = schedule ? readRoutineText(prompt, schedule) : readLineText(line);
  return { name, prompt, schedule, line, text };
}

/**
 * Adds the new routines of an agent to its bot. They are paused, and those that cannot run by time
 * become lines of a note. `onAdded` gets the id of each new one with a schedule.
 */
export function* importRoutines(
  w: Workspace,
  { botId, maker, contents }: PartReceiver,
  routines: ScheduledRoutine[],
  onAdded: (id: string) => void = () => {},
): Generator<undefined> {
  const hashOf = createTextHasher();
  const events: { line: string; hash: string }[] = [];
  for (const routine of routines) {
    const { name, prompt, schedule, line, text } = readRoutine(w, routine);
    noteShortened(contents, { kind: 'routines', name }, routine.prompt.trim(), MAX_PROMPT_LENGTH);
    const hash = hashOf('routine', text);
    const isKnown = hasReceived(w, botId, hash);
    countPart(contents.routines, isKnown ? 'known' : 'stored');
    if (!isKnown && schedule && hasNextRun(w, schedule)) {
      const fields = { botId, name: name || 'Routine', prompt, schedule, isEnabled: false };
      onAdded(createRoutine(w, fields).id);
      notePart(w, botId, hash);
    } else if (!isKnown) events.push({ line, hash });
    yield;
  }
  const topic = `routines-from-${maker}`;
  for (let at = 0; at < events.length; at += EVENT_BATCH) {
    const batch = events.slice(at, at + EVENT_BATCH);
    const isFirst = !findNote(w, botId, `memory/${topic}.md`);
    const heading = isFirst ? ['# Work that began by events', ''] : [];
    writeTopic(w, botId, topic, [...heading, ...batch.map(({ line }) => line)]);
    for (const { hash } of batch) notePart(w, botId, hash);
    yield;
  }
}
