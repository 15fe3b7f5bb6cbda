import { isDeepStrictEqual } from 'node:util';
import { findCronFault, parseCron } from '../../../src/engine/parseCron';
import { foldText } from '../../../src/i18n/holdsText';
import { timeZoneOf } from '../../base/words/timeZone';
import { cardWords, type Line, sayMoment } from '../../base/words/wording';
import type { Workspace } from '../../context';
import { findRoutine, listRoutines, type Routine } from '../../homes/routines/routines';
import { nextRunAfter, range, type Schedule } from '../../homes/routines/schedule';
import type { RoutineRequest } from '../../homes/threads/changes';
import { inOneLine } from '../../homes/threads/oneLine';
import type { CardRecord } from '../../wire';
import { findElsewhere } from '../tools/elsewhere';
import { findNamed } from '../tools/findNamed';
import type { Turn } from '../turn/turn';

type Place = Pick<Turn, 'w' | 'botId'>;

/** A cron expression as the schedule that the editor shows in the plainest words. */
export function scheduleOf(w: Workspace, expression: string): Schedule {
  const fields = parseCron(expression);
  if (!fields) throw new Error(findCronFault(expression) ?? undefined);
  const [minutes = [], hours = [], days = [], months = [], week = []] = fields;
  const isOnceADay = minutes.length === 1 && hours.length === 1;
  if (!isOnceADay || days.length < 31 || months.length < 12) {
    return { type: 'cron', expression, timeZone: timeZoneOf(w) };
  }
  const time = [hours[0], minutes[0]].map((part) => String(part).padStart(2, '0')).join(':');
  const weekdays = range(0, 6).filter((day) => week.some((one) => one % 7 === day));
  return weekdays.length === 7 ? { type: 'daily', time } : { type: 'weekly', time, weekdays };
}

function nextRuns(w: Workspace, schedule: Schedule, timeZone: string): number[] {
  const runs: number[] = [];
  for (let at: number | null = w.clock.now(); runs.length < 3; ) {
    at = nextRunAfter(schedule, at, timeZone);
    if (at === null) break;
    runs.push(at);
  }
  return runs;
}

/** When a schedule runs next, up to three times. */
export const sayNextRuns = (w: Workspace, schedule: Schedule): string[] =>
  nextRuns(w, schedule, timeZoneOf(w)).map((at) => sayMoment(w, at));

/** What a change takes the place of, a line each. */
function sayReplaced(w: Workspace, { prompt, schedule, routineId }: RoutineRequest): Line[] {
  if (!routineId) return [];
  const known = findRoutine(w, routineId);
  const task = inOneLine(known.prompt, 300);
  const staysAt = (at: number) => nextRunAfter(schedule, at - 1, timeZoneOf(w)) === at;
  const lost = nextRuns(w, known.schedule, known.timeZone).find((at) => !staysAt(at));
  return [
    ...(known.prompt === prompt ? [] : [{ text: 'Instead of: {task}', values: { task } }]),
    ...(lost ? [{ text: 'Until now: {time} …', values: { time: [lost] } }] : []),
    ...(known.isEnabled ? [] : [{ text: 'It was paused until now.' }]),
  ];
}

const isCalled = (routine: Routine, name: string): boolean =>
  foldText(routine.name) === foldText(name);

/** Others of the same name, which a new routine leaves as they are. */
function sayKept(place: Place, { name, routineId }: RoutineRequest): Line[] {
  if (routineId) return [];
  return routinesOf(place)
    .filter((routine) => isCalled(routine, name))
    .map(({ name, schedule, timeZone, isEnabled }): Line => {
      if (!isEnabled) return { text: 'Stays paused: {name}', values: { name } };
      const time = nextRuns(place.w, schedule, timeZone).slice(0, 1);
      return { text: 'Stays as well: {name}, {time} …', values: { name, time } };
    });
}

/** The card of a routine that a bot would set up or change: what it does, and when. */
export function routineCard(place: Place, title: Line, request: RoutineRequest) {
  const { w } = place;
  const { name, prompt, schedule, enabled, routineId } = request;
  const text = enabled ? 'Runs: {times} …' : 'Once you switch it on, it runs: {times} …';
  const runs = { text, values: { times: nextRuns(w, schedule, timeZoneOf(w)) } };
  const task = prompt === title ? [] : [prompt];
  const head = routineId ? { text: 'Change “{name}”', values: { name } } : title;
  return {
    ...cardWords(w, head, ...task, runs, ...sayReplaced(w, request), ...sayKept(place, request)),
    tool: 'trigger',
    allowKey: routineId ? 'trigger:change' : 'trigger:create',
    routineRequest: request,
  };
}

export const routinesOf = ({ w, botId }: Place): Routine[] =>
  listRoutines(w).filter((routine) => routine.botId === botId);

/** The routines of a bot that words can mean. */
export const findRoutines = (place: Place, words: string): Routine[] =>
  findNamed(routinesOf(place), words, ({ name, prompt }) => ({ name, about: prompt }));

/** What is left out of a change, or empty, stays as it is. */
interface RoutineChange {
  prompt?: string;
  schedule?: Schedule | null;
}

/** Whoever agrees to the next runs wants them, so a paused routine is switched on. */
export const changeOf = (
  { id, name, ...known }: Routine,
  { prompt, schedule }: RoutineChange,
): RoutineRequest => ({
  name,
  prompt: prompt || known.prompt,
  schedule: schedule ?? known.schedule,
  enabled: true,
  routineId: id,
});

interface RoutineWords extends RoutineChange {
  name: string;
  /** Whether it takes the place of the one with this name. */
  isInstead?: boolean;
}

/** What to put before the user for a routine: a change of the one with this name, else a new one. */
export function requestFor(turn: Turn, words: RoutineWords): RoutineRequest {
  const request = readRequest(turn, words);
  if (sayNextRuns(turn.w, request.schedule).length > 0) return request;
  throw new Error(`"${request.name}" would never run: give a schedule with a time ahead.`);
}

function readRequest(turn: Turn, words: RoutineWords): RoutineRequest {
  const { name, prompt, schedule, isInstead = false } = words;
  const own = routinesOf(turn);
  const known = own.findLast((one) => isCalled(one, name));
  const isThere = prompt === known?.prompt && isDeepStrictEqual(schedule, known?.schedule);
  // A change names only what shall be different. All that is complete is work of its own, and must not
  // cost another routine that happens to be called the same.
  const isNew = Boolean(name && prompt && schedule) && !isInstead && !isThere;
  if (known && !isNew) return changeOf(known, { prompt, schedule });
  if (name && prompt && schedule) return { name, prompt, schedule, enabled: true };
  const [meant, ...others] = findRoutines(turn, name);
  if (meant && others.length === 0) return changeOf(meant, { prompt, schedule });
  const elsewhere = !meant && findElsewhere(turn, (other) => findRoutines(other, name));
  if (elsewhere) throw elsewhere;
  const names = own.map((one) => `"${one.name}"`).join(', ') || 'none yet';
  throw new Error(
    `A new routine needs a name, a prompt and a schedule. Those that exist and can be changed by their name: ${names}.`,
  );
}

/** What exists once the user has agreed to a card with a routine, for the model that proposed it. */
export function tellRoutine(w: Workspace, card: CardRecord | undefined): string {
  const request = card?.routineRequest as RoutineRequest | undefined;
  if (!request) throw new Error('The user has agreed to no routine.');
  const { name, schedule, earlier } = request;
  const runs = sayNextRuns(w, schedule).join(' · ');
  return `The routine "${name}" ${earlier ? 'is changed' : 'exists now'}. It runs next: ${runs}.`;
}
