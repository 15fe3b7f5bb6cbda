import { findCronFault, parseCron } from '../../../src/engine/parseCron';
import { foldText } from '../../../src/i18n/holdsText';
import { languageOf, phrase } from '../../base/words/language';
import { timeZoneOf } from '../../base/words/timeZone';
import type { Workspace } from '../../context';
import { listRoutines, type Routine } from '../../homes/routines/routines';
import { nextRunAfter, range, type Schedule } from '../../homes/routines/schedule';
import type { RoutineRequest } from '../../homes/threads/changes';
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

/** When a schedule runs next, up to three times. */
export function sayNextRuns(w: Workspace, schedule: Schedule): string[] {
  const runs: string[] = [];
  for (let at: number | null = w.clock.now(); runs.length < 3; ) {
    at = nextRunAfter(schedule, at, timeZoneOf(w));
    if (at === null) break;
    runs.push(sayMoment(w, at));
  }
  return runs;
}

/** The card of a routine that a bot would set up or change: what it does, and when. */
export function routineCard(w: Workspace, title: string, request: RoutineRequest) {
  const { prompt, schedule, routineId } = request;
  const runs = phrase(w, 'Runs: {times} …', { times: sayNextRuns(w, schedule).join(' · ') });
  return {
    title: routineId ? phrase(w, 'Change “{name}”', { name: request.name }) : title,
    subtitle: prompt === title ? runs : `${prompt}\n${runs}`,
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

export const changeOf = (
  { id, name, isEnabled, ...known }: Routine,
  { prompt, schedule }: RoutineChange,
): RoutineRequest => ({
  name,
  prompt: prompt || known.prompt,
  schedule: schedule ?? known.schedule,
  enabled: isEnabled,
  routineId: id,
});

/** What to put before the user for a routine: a change of the one with this name, else a new one. */
export function requestFor(
  turn: Turn,
  { name, prompt, schedule }: RoutineChange & { name: string },
): RoutineRequest {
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
