/*
 * Turns a stored routine into form values and turns the edited form back into the fields to send.
 * createRoutineForm fills every field, also those of kinds that are not chosen, and
 * validateRoutineForm checks the texts and asks buildSchedule for the schedule. Stored schedules
 * are unvalidated, so unusable values become defaults on the way in, while on the way out a failed
 * check gives null or a problem text. Nothing here sets isScheduleTouched to true: the caller must
 * do so, or changes to an existing schedule are not sent.
 */
import type { RoutineFields } from '../../../engine/endpoints/routines';
import type { Routine } from '../../../engine/records/types';
import { isUsableTime } from '../../../i18n/isUsableTime';
import type { SyncedFormOptions } from '../../../shell/kit/useSyncedForm';
import { defaultCron, getWeekdays, type RoutineSchedule } from '../schedule';

/**
 * The source of ScheduleKind. buildSchedule has no default case, so a new kind needs its own case
 * there.
 */
export const SCHEDULE_KINDS = ['daily', 'weekly', 'interval', 'cron', 'once'] as const;
export type ScheduleKind = (typeof SCHEDULE_KINDS)[number];

/**
 * The values of the editor's fields. Fields of other schedule kinds keep their values while they
 * are hidden.
 */
export interface RoutineForm {
  name: string;
  prompt: string;
  botId: string;
  enabled: boolean;
  kind: ScheduleKind;
  time: string;
  weekdays: readonly number[];
  everyMinutes: string;
  expression: string;
  timeZone: string;
  /** Local time in the format of a `datetime-local` field. */
  once: string;
  /** True after the user has changed the schedule. An edit sends the schedule only then. */
  isScheduleTouched: boolean;
}

/** The fields that can also change elsewhere while the user edits them. */
export const routineFormRules = {
  texts: ['name', 'prompt'],
  groups: [
    [
      'kind',
      'time',
      'weekdays',
      'everyMinutes',
      'expression',
      'timeZone',
      'once',
      'isScheduleTouched',
    ],
  ],
} as const satisfies SyncedFormOptions<RoutineForm>;

const HOUR = 3600_000;

function formatLocalDateTime(at: number): string {
  // toISOString prints UTC, so the offset is taken off first. At UTC+3 getTimezoneOffset returns
  // -180, which adds three hours and makes the UTC digits read as local time.
  const local = at - new Date(at).getTimezoneOffset() * 60_000;
  return new Date(local).toISOString().slice(0, 16);
}

const isScheduleKind = (type: unknown): type is ScheduleKind =>
  SCHEDULE_KINDS.includes(type as ScheduleKind);

/** True for schedules that the editor has no fields for. */
export function isReadOnlySchedule(schedule: RoutineSchedule): boolean {
  const { type, window, endsAt, weekdays } = schedule;
  if (!isScheduleKind(type)) return true;
  if (type !== 'interval') return false;
  const hasDays = Array.isArray(weekdays) && weekdays.length > 0;
  // An endsAt of 0 still counts as set, hence the explicit comparisons. An empty weekday list does
  // not count as a restriction.
  return Boolean(window) || (endsAt !== undefined && endsAt !== null) || hasDays;
}

const stringOrDefault = (value: unknown, defaultValue: string): string =>
  typeof value === 'string' && value !== '' ? value : defaultValue;

function getScheduleKind(schedule: RoutineSchedule): ScheduleKind {
  const { type, weekdays } = schedule;
  // A daily schedule limited to days [1, 3] opens as weekly, so that its days can be seen and
  // edited. With all seven it stays daily.
  if (type === 'daily' && Array.isArray(weekdays) && getWeekdays(schedule).length < 7) {
    return 'weekly';
  }
  return isScheduleKind(type) ? type : 'daily';
}

/**
 * A new day goes to the end, so the result is in the order of choosing until buildSchedule sorts
 * it.
 */
export const toggleWeekday = (chosen: readonly number[], day: number): readonly number[] =>
  chosen.includes(day) ? chosen.filter((one) => one !== day) : [...chosen, day];

/** Returns the form values of a stored routine, or the defaults of a new one. */
export function createRoutineForm(
  routine: Routine | null,
  botId: string,
  now = Date.now(),
): RoutineForm {
  const schedule = routine?.schedule ?? {};
  const { everyMinutes, at } = schedule;
  // Number.isFinite converts nothing, so a stored '45' gives 60. The result is later held within 5
  // to 1440, the range that buildSchedule accepts: 2 becomes '5'.
  const minutes = Number.isFinite(everyMinutes) ? Number(everyMinutes) : 60;
  return {
    name: routine?.name ?? '',
    prompt: routine?.prompt ?? '',
    botId: routine?.botId || botId,
    enabled: routine?.enabled ?? true,
    kind: getScheduleKind(schedule),
    time: stringOrDefault(schedule.time, '09:00'),
    weekdays: Array.isArray(schedule.weekdays) ? getWeekdays(schedule) : [1, 2, 3, 4, 5],
    everyMinutes: String(Math.min(1440, Math.max(5, minutes))),
    expression: stringOrDefault(schedule.expression, defaultCron),
    timeZone: stringOrDefault(schedule.timeZone, 'Europe/Tallinn'),
    once: formatLocalDateTime(isUsableTime(at) ? at : now + HOUR),
    isScheduleTouched: false,
  };
}

/** Returns null if the fields do not describe a valid schedule. */
export function buildSchedule(
  form: RoutineForm,
  stored: RoutineSchedule = {},
  now = Date.now(),
): RoutineSchedule | null {
  switch (form.kind) {
    case 'daily':
      return { type: 'daily', time: form.time };
    case 'weekly': {
      // Copied first, because sort would reorder the array of the form itself.
      const weekdays = [...form.weekdays].sort((one, other) => one - other);
      return weekdays.length > 0 ? { type: 'weekly', time: form.time, weekdays } : null;
    }
    case 'interval': {
      const everyMinutes = Number(form.everyMinutes);
      // An empty field converts to 0 and fails the lower limit; '7.5' fails as no integer.
      if (!Number.isInteger(everyMinutes) || everyMinutes < 5 || everyMinutes > 1440) return null;
      // Keeps the stored anchor, so that a new interval length does not move the starting point.
      const anchorAt = Number.isFinite(stored.anchorAt) ? stored.anchorAt : now;
      return { type: 'interval', everyMinutes, anchorAt };
    }
    case 'once': {
      const at = new Date(form.once).getTime();
      // An unreadable date gives NaN, and NaN > 0 is false, so it also ends as null.
      return at > 0 ? { type: 'once', at } : null;
    }
    case 'cron': {
      const expression = form.expression.trim();
      const timeZone = form.timeZone.trim();
      // Counts the parts only: '0 9 * * 1-5' has five. What they contain is not checked here.
      const isComplete = expression.split(/\s+/).length === 5 && timeZone !== '';
      return isComplete ? { type: 'cron', expression, timeZone } : null;
    }
  }
}

type ValidationResult = { fields: RoutineFields } | { problem: string };

/** Returns the fields to send, or the first problem of the form. */
export function validateRoutineForm(
  form: RoutineForm,
  routine: Routine | null,
  now = Date.now(),
): ValidationResult {
  const { botId, enabled, kind } = form;
  const name = form.name.trim();
  const prompt = form.prompt.trim();
  if (name === '' || prompt === '') return { problem: 'Введите название и задачу' };
  const fields = { name, prompt, botId, enabled };
  const stored = routine?.schedule;
  // Leaves the schedule out so that form defaults cannot overwrite stored values. An interval of 2
  // minutes shows as 5, yet a mere change of name keeps the 2. A new routine has nothing stored
  // and goes on to buildSchedule.
  if (stored && (!form.isScheduleTouched || isReadOnlySchedule(stored))) return { fields };
  const schedule = buildSchedule(form, stored, now);
  if (schedule) return { fields: { ...fields, schedule } };
  if (kind === 'weekly') return { problem: 'Выберите хотя бы один день недели' };
  if (kind === 'cron') return { problem: 'Введите корректное выражение Cron и часовой пояс' };
  return { problem: 'Проверьте введённые данные и повторите.' };
}
