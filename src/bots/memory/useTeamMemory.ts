import { useCallback, useEffect, useRef, useState } from 'react';
import type { ApiResult } from '../../engine/callApi';
import { offlineAsFailure } from '../../engine/endpoints/callFeatureApi';
import {
  addTeamMemory,
  getTeamMemory,
  patchTeamMemory,
  type TeamMemoryEntry,
  type TeamMemoryFields,
} from '../../engine/endpoints/teamMemory';
import { onUserSignOut } from '../../engine/pageEvents';
import { createStore } from '../../engine/store';
import { translate } from '../../i18n/translate';
import { useWorkspace } from '../../shell/screens/useWorkspace';
import type { Status } from './StatusLine';
import { memorySaveErrorText, reasonIn } from './saveErrorText';

export interface TeamForm extends TeamMemoryFields {
  /** The entry that is changed, as it was when the change began. */
  editing: TeamMemoryEntry | null;
}

export const emptyForm: TeamForm = { kind: 'term', name: '', detail: '', editing: null };

/** Half a fact outlasts its window, as a note does that was changed. */
export const teamDraft = createStore(emptyForm);
onUserSignOut(() => teamDraft.set(emptyForm));

/** There is one memory for all bots. */
const SECTION = '';

/** What all bots know. Everything that is done gives the whole list anew. */
export function useTeamMemory() {
  const { api } = useWorkspace().engine;
  /** Null before the first answer, and when there is none. */
  const [entries, setEntries] = useState<TeamMemoryEntry[] | null>(null);
  const [status, setStatus] = useState<Status | null>(null);
  const [running, setRunning] = useState<string | null>(null);
  // Two presses may come before the next drawing.
  const isLocked = useRef(false);

  const load = useCallback(async () => {
    const result = await offlineAsFailure(getTeamMemory(api, SECTION));
    if (result.ok) {
      setEntries(result.value.entries);
      return;
    }
    const value0 = reasonIn(result.error);
    setStatus({ tone: 'danger', text: translate('Общая память недоступна: {value0}', { value0 }) });
  }, [api]);
  useEffect(() => void load(), [load]);

  /** Resolves to whether it worked. */
  async function run(
    name: string,
    call: () => Promise<ApiResult<TeamMemoryEntry[]>>,
    success: string,
    explain = memorySaveErrorText,
  ): Promise<boolean> {
    if (isLocked.current) return false;
    isLocked.current = true;
    setRunning(name);
    const result = await offlineAsFailure(call());
    isLocked.current = false;
    setRunning(null);
    if (result.ok) setEntries(result.value);
    const text = result.ok ? success : explain(result.status, result.error);
    setStatus({ tone: result.ok ? 'success' : 'danger', text });
    return result.ok;
  }

  return {
    entries,
    status,
    running,
    accept({ id, revision }: TeamMemoryEntry) {
      const patch = { expectedRevision: revision, accept: true } as const;
      return run(id, () => patchTeamMemory(api, SECTION, id, patch), translate('Принято'));
    },
    remove({ id, revision }: TeamMemoryEntry) {
      const patch = { expectedRevision: revision, status: 'deleted' } as const;
      return run(id, () => patchTeamMemory(api, SECTION, id, patch), translate('Удалено'));
    },
    save({ editing, kind, name, detail }: TeamForm) {
      const fields = { kind, name: name.trim(), detail: detail.trim() };
      const call = () =>
        editing
          ? patchTeamMemory(api, SECTION, editing.id, {
              expectedRevision: editing.revision,
              ...fields,
            })
          : addTeamMemory(api, SECTION, fields);
      return run('form', call, translate('Сохранено'), (code, error) => {
        if (code !== 409) return memorySaveErrorText(code, error);
        void load();
        return translate('Эту заметку уже кто-то изменил. Обновите список и попробуйте ещё раз.');
      });
    },
  };
}

export type TeamMemory = ReturnType<typeof useTeamMemory>;
