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
import { memorySaveErrorText, shortenReason } from './memorySaveErrorText';
import type { ActionStatus } from './StatusLine';

export interface TeamForm extends TeamMemoryFields {
  /** The edited entry as it was when the edit started. Null for a new entry. */
  editing: TeamMemoryEntry | null;
}

export const emptyForm: TeamForm = { kind: 'term', name: '', detail: '', editing: null };

/** An unsaved entry survives closing the panel. */
export const teamDraft = createStore(emptyForm);
onUserSignOut(() => teamDraft.set(emptyForm));

/**
 * The engine can divide the shared memory into sections. The client uses only this one, which all
 * bots share.
 */
const SHARED_SECTION = '';

/** Loads and changes the shared memory. Every change returns the whole list. */
export function useTeamMemory() {
  const { api } = useWorkspace().engine;
  /** Null until it has loaded. */
  const [entries, setEntries] = useState<TeamMemoryEntry[] | null>(null);
  const [status, setStatus] = useState<ActionStatus | null>(null);
  const [running, setRunning] = useState<string | null>(null);
  // Prevents a second request before the component renders again.
  const isLocked = useRef(false);

  const load = useCallback(async () => {
    const result = await offlineAsFailure(getTeamMemory(api, SHARED_SECTION));
    if (result.ok) {
      setEntries(result.value.entries);
      return;
    }
    const value0 = shortenReason(result.error);
    setStatus({ tone: 'danger', text: translate('Общая память недоступна: {value0}', { value0 }) });
  }, [api]);
  useEffect(() => void load(), [load]);

  /** Resolves to false if the request failed or another one is running. */
  async function run(
    name: string,
    call: () => Promise<ApiResult<TeamMemoryEntry[]>>,
    success: string,
    formatError = memorySaveErrorText,
  ): Promise<boolean> {
    if (isLocked.current) return false;
    isLocked.current = true;
    setRunning(name);
    const result = await offlineAsFailure(call());
    isLocked.current = false;
    setRunning(null);
    if (result.ok) setEntries(result.value);
    const text = result.ok ? success : formatError(result.status, result.error);
    setStatus({ tone: result.ok ? 'success' : 'danger', text });
    return result.ok;
  }

  return {
    entries,
    status,
    running,
    accept({ id, revision }: TeamMemoryEntry) {
      const patch = { expectedRevision: revision, accept: true } as const;
      return run(id, () => patchTeamMemory(api, SHARED_SECTION, id, patch), translate('Принято'));
    },
    remove({ id, revision }: TeamMemoryEntry) {
      const patch = { expectedRevision: revision, status: 'deleted' } as const;
      return run(id, () => patchTeamMemory(api, SHARED_SECTION, id, patch), translate('Удалено'));
    },
    save({ editing, kind, name, detail }: TeamForm) {
      const fields = { kind, name: name.trim(), detail: detail.trim() };
      const call = () =>
        editing
          ? patchTeamMemory(api, SHARED_SECTION, editing.id, {
              expectedRevision: editing.revision,
              ...fields,
            })
          : addTeamMemory(api, SHARED_SECTION, fields);
      return run('form', call, translate('Сохранено'), (code, error) => {
        if (code !== 409) return memorySaveErrorText(code, error);
        void load();
        return translate('Эту заметку уже кто-то изменил. Обновите список и попробуйте ещё раз.');
      });
    },
  };
}

export type TeamMemory = ReturnType<typeof useTeamMemory>;
