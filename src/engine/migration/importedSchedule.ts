export interface ImportedSchedule {
  type: 'cron';
  expression: string;
  timeZone: string;
}

const months = 'jan feb mar apr may jun jul aug sep oct nov dec'.split(' ');
const weekdays = 'sun mon tue wed thu fri sat'.split(' ');

/** Other assistants also write names in cron expressions, as in "MON-FRI". */
export const withoutCronNames = (expression: string): string =>
  expression.replace(/-sun\b/gi, '-7').replace(/\b[a-z]{3}\b/gi, (name) => {
    const word = name.toLowerCase();
    if (weekdays.includes(word)) return String(weekdays.indexOf(word));
    return months.includes(word) ? String(months.indexOf(word) + 1) : name;
  });

interface SourceRoutine {
  trigger?: string;
  cron?: string;
  schedule?: string;
  timeZone?: string;
}

const timeTriggers = ['', 'schedule', 'scheduled', 'time', 'cron', 'interval'];

function isTimeZone(zone: string): boolean {
  try {
    new Intl.DateTimeFormat('en', { timeZone: zone }).format(0);
    return true;
  } catch {
    return false;
  }
}

const deviceTimeZone = (): string => Intl.DateTimeFormat().resolvedOptions().timeZone || 'UTC';

/**
 * Returns the schedule of an imported routine, or null if the routine is not started by time or
 * its schedule is invalid.
 */
export function cronScheduleFromImport(
  routine: SourceRoutine,
  defaultZone = deviceTimeZone(),
): ImportedSchedule | null {
  if (!timeTriggers.includes((routine.trigger ?? '').toLowerCase())) return null;
  const expression = withoutCronNames(routine.cron || routine.schedule || '');
  if (!/^\S+(?:\s+\S+){4}$/.test(expression)) return null;
  const timeZone = routine.timeZone || defaultZone;
  return isTimeZone(timeZone) ? { type: 'cron', expression, timeZone } : null;
}
