import { jsonInit } from '../callApi';
import type { RequestCore } from '../client/core';
import { asRecord, collect } from '../records/coerce';
import { normalizeRoutine, normalizeRoutineRun } from '../records/routine';
import type { Routine, RoutineRun } from '../records/types';

export type RoutineFields = Partial<
  Pick<Routine, 'name' | 'prompt' | 'botId' | 'enabled' | 'schedule'>
>;

const days30 = 30 * 24 * 60 * 60 * 1000;

const routinePath = (id: string) => `/api/routines/${encodeURIComponent(id)}`;

const routineOf = (answer: unknown) => normalizeRoutine(asRecord(answer).routine);

function patchRoutine(client: RequestCore, id: string, fields: RoutineFields) {
  return client.request(routinePath(id), jsonInit('PATCH', fields), routineOf);
}

export function getRoutines(
  client: RequestCore,
): Promise<{ routines: Routine[]; runs: RoutineRun[] }> {
  return client.request(`/api/routines?since=${Date.now() - days30}`, {}, (value) => {
    const answer = asRecord(value);
    return {
      routines: collect(answer.routines, normalizeRoutine),
      runs: collect(answer.runs, normalizeRoutineRun),
    };
  });
}

export function setRoutineEnabled(
  client: RequestCore,
  id: string,
  enabled: boolean,
): Promise<Routine | null> {
  return patchRoutine(client, id, { enabled });
}

export function updateRoutine(
  client: RequestCore,
  id: string,
  fields: RoutineFields,
): Promise<Routine | null> {
  return patchRoutine(client, id, fields);
}

export function createRoutine(client: RequestCore, fields: RoutineFields): Promise<Routine | null> {
  return client.request('/api/routines', jsonInit('POST', fields), routineOf);
}

export function runRoutine(client: RequestCore, id: string): Promise<RoutineRun | null> {
  return client.request(`${routinePath(id)}/run`, jsonInit('POST', {}), (answer) =>
    normalizeRoutineRun(asRecord(answer).run),
  );
}
