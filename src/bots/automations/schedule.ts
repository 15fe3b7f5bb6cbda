/*
 * Describes unvalidated schedules in translated text and holds the weekday table and default cron
 * expression that the editor shares. describeRoutineSchedule picks the wording by type and checks
 * the type of the field it needs, so odd data ends in a general phrase and not in an error.
 * describeRoutineTimes adds the time zone to that text.
 */
import { isValidTimeZone } from '../../engine/endpoints/automations';
import type { Routine } from '../../engine/records/types';
import { formatTime } from '../../i18n/formatTime';
import { isUsableTime } from '../../i18n/isUsableTime';
import { translate } from '../../i18n/translate';

/** A schedule as the engine sends it. Its fields are not validated. */
export type RoutineSchedule = Record<string, unknown>;

/**
 * 09:00 from Monday to Friday.
 */
export const defaultCron = '0 9 * * 1-5';

/** Starts with Monday. The numbers are those of the stored schedules. */
export const weekdays: readonly { day: number; label: string }[] = [
  { day: 1, label: 'Пн' },
  { day: 2, label: 'Вт' },
  { day: 3, label: 'Ср' },
  { day: 4, label: 'Чт' },
  { day: 5, label: 'Пт' },
  { day: 6, label: 'Сб' },
  { day: 0, label: 'Вс' },
];

/**
 * Converts nothing, so a day stored as '1' is no weekday.
 */
const isWeekday = (day: unknown): day is number =>
  Number.isInteger(day) && Number(day) >= 0 && Number(day) <= 6;

/**
 * Drops unusable entries and keeps the stored order: [0, 6, 9] gives [0, 6].
 */
export const getWeekdays = ({ weekdays }: RoutineSchedule): number[] =>
  Array.isArray(weekdays) ? weekdays.filter(isWeekday) : [];

/** Formats a time like "24 Dec, 09:00". */
export function formatDayTime(at: number | null | undefined): string {
  // 0 counts as not specified, like null.
  if (!at || !isUsableTime(at)) return translate('Время не указано');
  return formatTime(at, { day: 'numeric', month: 'short', hour: '2-digit', minute: '2-digit' });
}

function describeTime(schedule: RoutineSchedule, time: string): string {
  const days = getWeekdays(schedule);
  // No usable days means no restriction, so it reads the same as a full week.
  if (days.length === 0 || days.length >= 7) {
    return translate('Каждый день · {value0}', { value0: time });
  }
  // Filters the table instead of mapping the days, which puts the names in its order: [5, 1, 3]
  // reads Monday, Wednesday, Friday, and Sunday comes last.
  const names = weekdays
    .filter(({ day }) => days.includes(day))
    .map(({ label }) => translate(label));
  return translate('Дни: {value0} · {value1}', { value0: names.join(', '), value1: time });
}

function describeInterval(minutes: number): string {
  // 120 becomes 2 hours, while 90 stays in minutes because 90 % 60 is 30.
  if (minutes >= 60 && minutes % 60 === 0) {
    return translate('Каждые {value0} ч', { value0: minutes / 60 });
  }
  return translate('Каждые {value0} мин', { value0: minutes });
}

export function describeRoutineSchedule(schedule: RoutineSchedule): string {
  const { type, at, time, everyMinutes } = schedule;
  if (type === 'once' && typeof at === 'number') {
    return translate('Один раз · {value0}', { value0: formatDayTime(at) });
  }
  if ((type === 'daily' || type === 'weekly') && typeof time === 'string') {
    return describeTime(schedule, time);
  }
  if (type === 'interval' && typeof everyMinutes === 'number')
    return describeInterval(everyMinutes);
  if (type === 'cron') return translate('По расписанию');
  if (type === 'limit_reset') return translate('После сброса лимита');
  // Reached by unknown types and by known ones whose field has the wrong type, such as
  // everyMinutes: '45'.
  return translate('Расписание настроено в Tolva');
}

export function localTimeZone(): string {
  const { timeZone } = Intl.DateTimeFormat().resolvedOptions();
  return isValidTimeZone(timeZone ?? '') ? timeZone : 'UTC';
}

/** Returns null if the routine has another kind of schedule. */
export function cronScheduleOf({ schedule }: Pick<Routine, 'schedule'>) {
  const { type, expression, timeZone } = schedule;
  if (type !== 'cron' || typeof expression !== 'string') return null;
  return { expression, timeZone: typeof timeZone === 'string' ? timeZone : 'UTC' };
}

/** Describes the schedule, with the time zone of its times if this device has another one. */
export function describeRoutineTimes(routine: Pick<Routine, 'schedule' | 'timeZone'>): string {
  const description = describeRoutineSchedule(routine.schedule);
  const hasTimeOfDay = ['daily', 'weekly'].includes(String(routine.schedule.type));
  // Daily and weekly times follow the zone of the routine, a cron expression its own. Interval and
  // one-time schedules give undefined here, so no zone is added.
  const timeZone = hasTimeOfDay ? routine.timeZone : cronScheduleOf(routine)?.timeZone;
  return timeZone && timeZone !== localTimeZone() ? `${description} · ${timeZone}` : description;
}
