export interface ImportedSchedule {
  type: 'cron';
  expression: string;
  timeZone: string;
}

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
  const expression = routine.cron || routine.schedule || '';
  if (!/^\S+(?:\s+\S+){4}$/.test(expression)) return null;
  const timeZone = routine.timeZone || defaultZone;
  return isTimeZone(timeZone) ? { type: 'cron', expression, timeZone } : null;
}
