import { countPart, noteShortened } from '../../src/engine/migration/importContents';
import { collapseText, cutText } from '../../src/engine/migration/text';
import { hashOf } from '../base/ids';
import type { Workspace } from '../context';
import { createRoutine, deleteRoutine, findRoutine } from '../workspaces/routines/routines';
import type { Schedule } from '../workspaces/routines/schedule';
import { EventRoutines } from './eventRoutines';
import {
  matchParts,
  type PartKey,
  type PartReceiver,
  type PartTarget,
  readPartNotes,
  receivePart,
} from './importedParts';
import { readImportedSchedule, type ScheduledRoutine } from './importedSchedules';

const MAX_PROMPT_LENGTH = 20_000;
/** How many routines without a schedule are written together. They all become lines of one note. */
const EVENT_BATCH = 200;

interface RoutinePart extends PartKey {
  prompt: string;
  /** Absent if an event started the routine, or if it could never run again. */
  schedule?: Schedule;
}

function readRoutine(w: Workspace, routine: ScheduledRoutine): RoutinePart {
  const prompt = cutText(routine.prompt.trim(), MAX_PROMPT_LENGTH);
  const schedule = prompt ? readImportedSchedule(w, routine) : undefined;
  const name = collapseText(cutText(routine.name.trim(), 80)) || (schedule ? 'Routine' : '');
  const { schedule: original, schedule_cron, timezone } = routine;
  const version = hashOf(JSON.stringify([prompt, original, schedule_cron, timezone]));
  return { name, version, prompt, schedule };
}

/**
 * Adds the new and changed routines of an agent to its bot. They are paused, and those without a
 * schedule become lines of a note. `onAdded` gets the id of each new one with a schedule.
 */
export function* importRoutines(
  w: Workspace,
  { botId, maker, contents }: PartReceiver,
  routines: ScheduledRoutine[],
  onAdded: (id: string) => void = () => {},
): Generator<undefined> {
  if (routines.length === 0) return;
  const events = new EventRoutines(w, botId, maker);
  const target: PartTarget<RoutinePart> = {
    read(item) {
      const routine = findRoutine(w, item);
      if (!routine) return events.has(item) ? { content: item, isOff: true } : undefined;
      const { name, prompt, schedule, isEnabled } = routine;
      return { content: hashOf(JSON.stringify([name, prompt, schedule])), isOff: !isEnabled };
    },
    add({ name, prompt, schedule }) {
      if (!schedule) return events.add({ name, prompt });
      const { id } = createRoutine(w, { botId, name, prompt, schedule, isEnabled: false });
      onAdded(id);
      return id;
    },
    remove(item) {
      if (events.has(item)) events.remove(item);
      else deleteRoutine(w, item);
    },
  };
  const parts: RoutinePart[] = [];
  for (const routine of routines) {
    const part = readRoutine(w, routine);
    parts.push(part);
    const shortened = { kind: 'routines', name: part.name } as const;
    noteShortened(contents, shortened, routine.prompt.trim(), MAX_PROMPT_LENGTH);
    yield;
  }
  const known = yield* matchParts(parts, yield* readPartNotes(w, botId, 'routine'));
  for (const [index, part] of parts.entries()) {
    const outcome = receivePart(w, { botId, kind: 'routine' }, part, known.get(part), target);
    countPart(contents.routines, outcome);
    if (events.isSaved || index % EVENT_BATCH === 0) {
      events.save();
      yield;
    }
  }
  events.save();
  yield;
}
