/*
 * Converts raw routines and their runs into typed records. Both normalizers return null if a
 * required id is missing, then fill the required fields with defaults, and finally add the
 * optional fields that have a usable value.
 */
import {
  asCleanBody,
  asLabel,
  asNumber,
  asRecord,
  asSentText,
  asTrue,
  nonEmptyText,
  numberOrNull,
} from './coerce';
import { copyIds, copyNumbers, copyTexts } from './copyFields';
import type { Routine, RoutineRun } from './types';

export function normalizeRoutine(value: unknown): Routine | null {
  const raw = asRecord(value);
  const id = nonEmptyText(raw.id);
  if (id === null) return null;
  const routine: Routine = {
    id,
    name: asLabel(raw.name, 'Автоматизация'),
    // The prompt is not cleaned, because the editor sends it back.
    prompt: asSentText(raw.prompt),
    botId: asSentText(raw.botId),
    enabled: asTrue(raw.enabled),
    schedule: asRecord(raw.schedule),
    nextRunAt: numberOrNull(raw.nextRunAt),
    updatedAt: asNumber(raw.updatedAt),
  };
  // Done after the object is built, so that a missing `timeZone` or `heldFor` leaves no key
  // behind.
  copyIds(routine, raw, ['timeZone', 'heldFor']);
  return routine;
}

export function normalizeRoutineRun(value: unknown): RoutineRun | null {
  const raw = asRecord(value);
  const id = nonEmptyText(raw.id);
  const routineId = nonEmptyText(raw.routineId);
  // A run also needs the id of its routine, since it could not be assigned to one otherwise.
  if (id === null || routineId === null) return null;
  // `createdAt` is used only if `scheduledFor` is null or undefined; any other value, even an
  // invalid one, is kept from falling through.
  const run: RoutineRun = {
    id,
    routineId,
    routineName: asLabel(raw.routineName, 'Автоматизация'),
    status: asSentText(raw.status, 'queued'),
    scheduledFor: asNumber(raw.scheduledFor ?? raw.createdAt),
  };
  copyNumbers(run, raw, ['startedAt', 'finishedAt']);
  const output = asCleanBody(raw.output);
  if (output) run.output = output;
  copyTexts(run, raw, ['error', 'attention']);
  copyIds(run, raw, ['botId', 'threadId']);
  return run;
}
