import { findCronFault, parseCron } from '../../../src/engine/parseCron';
import { foldText } from '../../../src/i18n/holdsText';
import { languageOf, phrase } from '../../base/words/language';
import { timeZoneOf } from '../../base/words/timeZone';
import type { Workspace } from '../../context';
import { findRoutine, listRoutines, type Routine } from '../../homes/routines/routines';
import { nextRunAfter, range, type Schedule } from '../../homes/routines/schedule';
import type { RoutineRequest } from '../../homes/threads/changes';
import { inOneLine } from '../../homes/threads/oneLine';
import type { CardRecord } from '../../wire';
import { findElsewhere } from '../tools/elsewhere';
import { findNamed } from '../tools/findNamed';
import type { Turn } from '../turn/turn';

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

/** A moment as the user's clock shows it. */
function sayMoment(w: Workspace, at: number): string {
  const locale = languageOf(w) === 'ru' ? 'ru-RU' : 'en-US';
  const day = { weekday: 'short', day: 'numeric', month: 'short' } as const;
  const time = { hour: '2-digit', minute: '2-digit', hourCycle: 'h23' } as const;
  return new Date(at).toLocaleString(locale, { ...day, ...time, timeZone: timeZoneOf(w) });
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
function sayReplaced(w: Workspace, { prompt, schedule, routineId }: RoutineRequest): string[] {
  if (!routineId) return [];
  const known = findRoutine(w, routineId);
  const task = inOneLine(known.prompt, 300);
  const staysAt = (at: number) => nextRunAfter(schedule, at - 1, timeZoneOf(w)) === at;
  const lost = nextRuns(w, known.schedule, known.timeZone).find((at) => !staysAt(at));
  return [
    ...(known.prompt === prompt ? [] : [phrase(w, 'Instead of: {task}', { task })]),
    ...(lost ? [phrase(w, 'Until now: {time} …', { time: sayMoment(w, lost) })] : []),
    ...(known.isEnabled ? [] : [phrase(w, 'It was paused until now.')]),
  ];
}

/** The card of a routine that a bot would set up or change: what it does, and when. */
export function routineCard(w: Workspace, title: string, request: RoutineRequest) {
  const { prompt, schedule, enabled, routineId } = request;
  const times = sayNextRuns(w, schedule).join(' · ');
  const runs = enabled ? 'Runs: {times} …' : 'Once you switch it on, it runs: {times} …';
  const task = prompt === title ? [] : [prompt];
  return {
    title: routineId ? phrase(w, 'Change “{name}”', { name: request.name }) : title,
    subtitle: [...task, phrase(w, runs, { times }), ...sayReplaced(w, request)].join('\n'),
    tool: 'trigger',
    allowKey: routineId ? 'trigger:change' : 'trigger:create',
    routineRequest: request,
  };
}

export const routinesOf = ({ w, botId }: Pick<Turn, 'w' | 'botId'>): Routine[] =>
  listRoutines(w).filter((routine) => routine.botId === botId);

/** The routines of a bot that words can mean. */
export const findRoutines = (place: Pick<Turn, 'w' | 'botId'>, words: string): Routine[] =>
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

type RoutineWords = RoutineChange & { name: string };

/** What to put before the user for a routine: a change of the one with this name, else a new one. */
export function requestFor(turn: Turn, words: RoutineWords): RoutineRequest {
  const request = readRequest(turn, words);
  if (sayNextRuns(turn.w, request.schedule).length > 0) return request;
  throw new Error(`"${request.name}" would never run: give a schedule with a time ahead.`);
}

function readRequest(turn: Turn, { name, prompt, schedule }: RoutineWords): RoutineRequest {
  const own = routinesOf(turn);
  const known = own.findLast((one) => foldText(one.name) === foldText(name));
  if (known) return changeOf(known, { prompt, schedule });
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
