import { isDeepStrictEqual } from 'node:util';
import { findCronError, parseCron } from '../../../src/engine/parseCron';
import { normalizeForSearch } from '../../../src/i18n/includesText';
import { timeZoneOf } from '../../base/texts/timeZone';
import {
  createCardText,
  formatTimeWithWeekday,
  type TextLine,
} from '../../base/texts/translatableText';
import { fromWallTime } from '../../base/texts/wallTime';
import type { Workspace } from '../../context';
import type { CardRecord } from '../../wire';
import { listRoutines, type Routine, requireRoutine } from '../../workspaces/routines/routines';
import { nextRunAfter, range, type Schedule } from '../../workspaces/routines/schedule';
import type { RoutineRequest } from '../../workspaces/threads/cardChanges';
import { toSingleLine } from '../../workspaces/threads/toSingleLine';
import type { Turn } from '../turn/turn';
import { findByName } from './findByName';
import { findOwnedByOtherBot } from './otherBots';

type BotScope = Pick<Turn, 'w' | 'botId'>;

const MOMENT = /^(\d{4}-\d\d-\d\d)[T ](\d\d):(\d\d)(?::\d\d(?:\.\d+)?)?(Z|[+-]\d\d:?\d\d)?$/i;

/**
 * Reads a moment such as 2026-12-31T23:59, in the user's time zone unless it names another one.
 * Returns null for any other text.
 */
function parseMoment(w: Workspace, text: string): number | null {
  const [, day = '', hour = '', minute = '', offset] = MOMENT.exec(text) ?? [];
  if (!day) return null;
  const wall = Date.parse(`${day}T${hour}:${minute}Z`);
  // JavaScript takes February 30 for March 2.
  if (!Number.isFinite(wall) || !new Date(wall).toISOString().startsWith(day)) {
    throw new Error(`There is no such time: ${text}.`);
  }
  return offset ? Date.parse(text.replace(' ', 'T')) : fromWallTime(wall, timeZoneOf(w));
}

/**
 * Reads a moment, or a cron expression, which becomes the simplest schedule type that the routine
 * editor can show.
 */
export function parseSchedule(w: Workspace, expression: string): Schedule {
  const at = parseMoment(w, expression);
  if (at !== null) return { type: 'once', at };
  const fields = parseCron(expression);
  if (!fields) throw new Error(findCronError(expression) ?? undefined);
  const [minutes = [], hours = [], days = [], months = [], week = []] = fields;
  const isDaily = minutes.length === 1 && hours.length === 1;
  if (!isDaily || days.length < 31 || months.length < 12) {
    return { type: 'cron', expression, timeZone: timeZoneOf(w) };
  }
  const time = [hours[0], minutes[0]].map((part) => String(part).padStart(2, '0')).join(':');
  const weekdays = range(0, 6).filter((day) => week.some((one) => one % 7 === day));
  return weekdays.length === 7 ? { type: 'daily', time } : { type: 'weekly', time, weekdays };
}

function findNextRuns(w: Workspace, schedule: Schedule, timeZone: string): number[] {
  const runs: number[] = [];
  for (let at: number | null = w.clock.now(); runs.length < 3; ) {
    at = nextRunAfter(schedule, at, timeZone);
    if (at === null) break;
    runs.push(at);
  }
  return runs;
}

/** Formats the next run times of a schedule, at most three. */
export const formatNextRuns = (w: Workspace, schedule: Schedule): string[] =>
  findNextRuns(w, schedule, timeZoneOf(w)).map((at) => formatTimeWithWeekday(w, at));

const isOnce = ({ type }: Schedule): boolean => type === 'once';

/** Describes what a change of a routine replaces, with a line for each difference. */
function describeReplaced(
  w: Workspace,
  { prompt, schedule, routineId }: RoutineRequest,
): TextLine[] {
  if (!routineId) return [];
  const existing = requireRoutine(w, routineId);
  const task = toSingleLine(existing.prompt, 300);
  const isKept = (at: number) => nextRunAfter(schedule, at - 1, timeZoneOf(w)) === at;
  const removedRun = findNextRuns(w, existing.schedule, existing.timeZone).find(
    (at) => !isKept(at),
  );
  return [
    ...(existing.prompt === prompt ? [] : [{ text: 'Instead of: {task}', values: { task } }]),
    ...(removedRun
      ? [
          {
            text: isOnce(existing.schedule) ? 'Until now: {time}' : 'Until now: {time} …',
            values: { time: [removedRun] },
          },
        ]
      : []),
    ...(existing.isEnabled ? [] : [{ text: 'It was paused until now.' }]),
  ];
}

const hasName = (routine: Routine, name: string): boolean =>
  normalizeForSearch(routine.name) === normalizeForSearch(name);

/**
 * Lists other routines with the same name, which a new routine does not replace. Those that will
 * never run again are left out.
 */
function describeSameName(scope: BotScope, { name, routineId }: RoutineRequest): TextLine[] {
  if (routineId) return [];
  return listRoutinesOfBot(scope)
    .filter((routine) => hasName(routine, name))
    .flatMap(({ name, schedule, timeZone, isEnabled }): TextLine[] => {
      const time = findNextRuns(scope.w, schedule, timeZone).slice(0, 1);
      if (time.length === 0) return [];
      if (!isEnabled) return [{ text: 'Stays paused: {name}', values: { name } }];
      const text = isOnce(schedule) ? 'Also stays: {name}, {time}' : 'Also stays: {name}, {time} …';
      return [{ text, values: { name, time } }];
    });
}

/** Builds the approval card for a new or changed routine, with its task and its next runs. */
export function makeRoutineCard(scope: BotScope, title: TextLine, request: RoutineRequest) {
  const { w } = scope;
  const { name, prompt, schedule, enabled, routineId } = request;
  const repeated = enabled ? 'Runs: {times} …' : 'Once you switch it on, it runs: {times} …';
  const text = isOnce(schedule) ? 'Runs once: {times}' : repeated;
  const runs = { text, values: { times: findNextRuns(w, schedule, timeZoneOf(w)) } };
  const task = prompt === title ? [] : [prompt];
  const head = routineId ? { text: 'Change “{name}”', values: { name } } : title;
  return {
    ...createCardText(
      w,
      head,
      ...task,
      runs,
      ...describeReplaced(w, request),
      ...describeSameName(scope, request),
    ),
    tool: 'trigger',
    allowKey: routineId ? 'trigger:change' : 'trigger:create',
    routineRequest: request,
  };
}

export const listRoutinesOfBot = ({ w, botId }: BotScope): Routine[] =>
  listRoutines(w).filter((routine) => routine.botId === botId);

export const findRoutinesByName = (scope: BotScope, query: string): Routine[] =>
  findByName(listRoutinesOfBot(scope), query, ({ name, prompt }) => ({ name, about: prompt }));

/** Fields that are missing or empty keep their current value. */
interface RoutineChange {
  prompt?: string;
  schedule?: Schedule | null;
}

/** The card lists the next runs, so approving it also enables a paused routine. */
export const makeRoutineChange = (
  { id, name, ...existing }: Routine,
  { prompt, schedule }: RoutineChange,
): RoutineRequest => ({
  name,
  prompt: prompt || existing.prompt,
  schedule: schedule ?? existing.schedule,
  enabled: true,
  routineId: id,
});

interface RoutineInput extends RoutineChange {
  name: string;
  /** Whether to replace the existing routine with this name. */
  isInstead?: boolean;
}

/**
 * Returns the routine to propose: a change of the existing one with this name, or a new one.
 * Throws if it would never run.
 */
export function makeRoutineRequest(turn: Turn, input: RoutineInput): RoutineRequest {
  const request = resolveRequest(turn, input);
  if (formatNextRuns(turn.w, request.schedule).length > 0) return request;
  throw new Error(`"${request.name}" would never run: give a schedule with a time in the future.`);
}

function resolveRequest(turn: Turn, input: RoutineInput): RoutineRequest {
  const { name, prompt, schedule, isInstead = false } = input;
  const own = listRoutinesOfBot(turn);
  const existing = own.findLast((one) => hasName(one, name));
  const isUnchanged =
    prompt === existing?.prompt && isDeepStrictEqual(schedule, existing?.schedule);
  // A change contains only the fields that differ. Complete input is a new routine and must not
  // replace another one that happens to have the same name.
  const isNew = Boolean(name && prompt && schedule) && !isInstead && !isUnchanged;
  if (existing && !isNew) return makeRoutineChange(existing, { prompt, schedule });
  if (name && prompt && schedule) return { name, prompt, schedule, enabled: true };
  const [match, ...others] = findRoutinesByName(turn, name);
  if (match && others.length === 0) return makeRoutineChange(match, { prompt, schedule });
  const ownerError =
    !match && findOwnedByOtherBot(turn, (other) => findRoutinesByName(other, name));
  if (ownerError) throw ownerError;
  const names = own.map((one) => `"${one.name}"`).join(', ') || 'none yet';
  throw new Error(
    `A new routine needs a name, a prompt and a schedule. Those that exist and can be changed by their name: ${names}.`,
  );
}

/** Describes for the model what the user has approved and when the routine runs next. */
export function describeApprovedRoutine(w: Workspace, card: CardRecord | undefined): string {
  const request = card?.routineRequest as RoutineRequest | undefined;
  if (!request) throw new Error('The user has not agreed to any routine.');
  const { name, schedule, earlier, isTooLate } = request;
  if (card?.isGone) {
    return `The user agreed, but "${name}" had been deleted by then, so nothing was changed. Propose it again as a new one if they still want it.`;
  }
  if (isTooLate) {
    return `The user agreed, but the time of "${name}" had passed by then, so nothing was created or changed. Propose it again with a time in the future.`;
  }
  const runs = formatNextRuns(w, schedule).join(' · ');
  const next = runs ? `It runs next: ${runs}.` : 'Its time has just come.';
  return `The routine "${name}" ${earlier ? 'is changed' : 'exists now'}. ${next}`;
}
