export interface ImportedSchedule {
  type: 'cron';
  expression: string;
  timeZone: string;
}

interface Timed {
  trigger?: string;
  cron?: string;
  schedule?: string;
  timeZone?: string;
}

const byTheClock = ['', 'schedule', 'scheduled', 'time', 'cron', 'interval'];

function isTimeZone(zone: string): boolean {
  try {
    new Intl.DateTimeFormat('en', { timeZone: zone }).format(0);
    return true;
  } catch {
    return false;
  }
}

const deviceTimeZone = (): string => Intl.DateTimeFormat().resolvedOptions().timeZone || 'UTC';

/** When an imported routine runs; null for one that waits for something else than the clock, or
 * whose time cannot be read. */
export function cronScheduleFromImport(
  routine: Timed,
  defaultZone = deviceTimeZone(),
): ImportedSchedule | null {
  if (!byTheClock.includes((routine.trigger ?? '').toLowerCase())) return null;
  const expression = routine.cron || routine.schedule || '';
  if (!/^\S+(?:\s+\S+){4}$/.test(expression)) return null;
  const timeZone = routine.timeZone || defaultZone;
  return isTimeZone(timeZone) ? { type: 'cron', expression, timeZone } : null;
}
