import { jsonInit } from '../callApi';
import type { RequestCore } from '../client/requestCore';
import { asRecord, collect } from '../records/coerce';
import { normalizeRoutine, normalizeRoutineRun } from '../records/routine';
import type { Routine, RoutineRun } from '../records/types';

export type RoutineFields = Partial<
  Pick<Routine, 'name' | 'prompt' | 'botId' | 'enabled' | 'schedule'>
>;

const THIRTY_DAYS_MS = 30 * 24 * 60 * 60 * 1000;

const routinePath = (id: string) => `/api/routines/${encodeURIComponent(id)}`;

const readRoutine = (response: unknown) => normalizeRoutine(asRecord(response).routine);

function patchRoutine(client: RequestCore, id: string, fields: RoutineFields) {
  return client.request(routinePath(id), jsonInit('PATCH', fields), readRoutine);
}

export function getRoutines(
  client: RequestCore,
): Promise<{ routines: Routine[]; runs: RoutineRun[] }> {
  return client.request(`/api/routines?since=${Date.now() - THIRTY_DAYS_MS}`, {}, (value) => {
    const response = asRecord(value);
    return {
      routines: collect(response.routines, normalizeRoutine),
      runs: collect(response.runs, normalizeRoutineRun),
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
  return client.request('/api/routines', jsonInit('POST', fields), readRoutine);
}

export function runRoutine(client: RequestCore, id: string): Promise<RoutineRun | null> {
  return client.request(`${routinePath(id)}/run`, jsonInit('POST', {}), (response) =>
    normalizeRoutineRun(asRecord(response).run),
  );
}
