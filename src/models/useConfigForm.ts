import type { FormEvent } from 'react';
import { useAction } from '../shell/kit/useAction';
import { useWorkspace } from '../shell/screens/useWorkspace';
import { useSyncedForm } from './useSyncedForm';

/** A form for a part of the engine's configuration. */
export function useConfigForm<Form extends object>(
  savedValues: Form,
  toPatch: (form: Form) => object,
) {
  const { settingsStore } = useWorkspace();
  const { form, isSaved, edit, setSaved } = useSyncedForm(savedValues);
  const { running, run, error } = useAction();
  return {
    form,
    isSaved,
    isSaving: running !== null,
    error,
    change: edit,
    async save(event: FormEvent) {
      event.preventDefault();
      setSaved(await run('save', () => settingsStore.saveConfig(toPatch(form))));
    },
  };
}
