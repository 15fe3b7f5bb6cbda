import type { FormEvent } from 'react';
import { useAction } from '../shell/kit/useAction';
import { useWorkspace } from '../shell/screens/useWorkspace';
import { useToldForm } from './useToldForm';

/** A form over the engine's configuration, which says once it is saved. */
export function useConfigForm<Form extends object>(told: Form, toPatch: (form: Form) => object) {
  const { settingsStore } = useWorkspace();
  const { form, isSaved, edit, setSaved } = useToldForm(told);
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
