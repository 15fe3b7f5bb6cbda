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

function patchRoutine(core: RequestCore, id: string, fields: RoutineFields) {
  return core.request(routinePath(id), jsonInit('PATCH', fields), routineOf);
}

export const routineEndpoints = {
  getRoutines(core: RequestCore): Promise<{ routines: Routine[]; runs: RoutineRun[] }> {
    return core.request(`/api/routines?since=${Date.now() - days30}`, {}, (value) => {
      const answer = asRecord(value);
      return {
        routines: collect(answer.routines, normalizeRoutine),
        runs: collect(answer.runs, normalizeRoutineRun),
      };
    });
  },

  setRoutineEnabled(core: RequestCore, id: string, enabled: boolean): Promise<Routine | null> {
    return patchRoutine(core, id, { enabled });
  },

  updateRoutine(core: RequestCore, id: string, fields: RoutineFields): Promise<Routine | null> {
    return patchRoutine(core, id, fields);
  },

  createRoutine(core: RequestCore, fields: RoutineFields): Promise<Routine | null> {
    return core.request('/api/routines', jsonInit('POST', fields), routineOf);
  },

  runRoutine(core: RequestCore, id: string): Promise<RoutineRun | null> {
    return core.request(`${routinePath(id)}/run`, jsonInit('POST', {}), (answer) =>
      normalizeRoutineRun(asRecord(answer).run),
    );
  },
};
