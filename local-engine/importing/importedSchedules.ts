import { trimmed } from '../../src/engine/migration/fields';
import { withoutCronNames } from '../../src/engine/migration/importedSchedule';
import type {
  ImportedRoutine,
  MigrationAgent,
  MigrationDocument,
} from '../../src/engine/migration/migrationDocument';
import { indexRoutines, readPackageLists } from '../../src/engine/migration/packageToMigration';
import { cutText } from '../../src/engine/migration/text';
import { parseCron } from '../../src/engine/parseCron';
import { asFields } from '../base/http/input';
import { isTimeZone, timeZoneOf } from '../base/texts/timeZone';
import type { Workspace } from '../context';
import { isUsableSchedule, nextRunAfter, type Schedule } from '../workspaces/routines/schedule';

/** Whether the schedule is valid and a run is ahead. */
export const hasNextRun = (w: Workspace, schedule: Schedule): boolean =>
  isUsableSchedule(schedule) && nextRunAfter(schedule, w.clock.now(), timeZoneOf(w)) !== null;

/** Documents describe only schedules in cron format. */
export interface ScheduledRoutine extends ImportedRoutine {
  /** The schedule in the file from which the document was made. */
  schedule?: Schedule;
}

/**
 * Returns a function that adds the schedules of the original team file to the routines of an agent
 * in a document.
 */
export function readOriginalSchedules({ openkova_package_v2: file }: MigrationDocument) {
  const findRoutines = indexRoutines(readPackageLists(file ?? {}).routines);
  return (agent: MigrationAgent): MigrationAgent => {
    const originals = findRoutines(agent);
    const routines = agent.routines.map((routine, index): ScheduledRoutine => {
      const schedule = asFields(originals[index]?.schedule);
      return { ...routine, schedule };
    });
    return { ...agent, routines };
  };
}

/** Returns the schedule of an imported routine, or undefined if it has none that is valid. */
export function readImportedSchedule(
  w: Workspace,
  { schedule, schedule_cron, timezone }: ScheduledRoutine,
): Schedule | undefined {
  if (schedule && isUsableSchedule(schedule)) return schedule;
  const expression = withoutCronNames(cutText(trimmed(schedule_cron), 100));
  if (!parseCron(expression)) return undefined;
  const timeZone = isTimeZone(trimmed(timezone)) ? trimmed(timezone) : timeZoneOf(w);
  return { type: 'cron', expression, timeZone };
}
