import { type FormEvent, useState } from 'react';
import { useAction } from '../shell/kit/useAction';
import { useWorkspace } from '../shell/screens/useWorkspace';
import { useToldForm } from './useToldForm';

/** A form over the engine's configuration, which says once it is saved. */
export function useConfigForm<Form extends object>(told: Form, toPatch: (form: Form) => object) {
  const { settingsStore } = useWorkspace();
  const { form, edit, begin } = useToldForm(told);
  const [isSaved, setSaved] = useState(false);
  const { running, run, error } = useAction();
  return {
    form,
    isSaved,
    isSaving: running !== null,
    error,
    change(fields: Partial<Form>) {
      edit(fields);
      setSaved(false);
    },
    async save(event: FormEvent) {
      event.preventDefault();
      setSaved(false);
      if (!(await run('save', () => settingsStore.saveConfig(toPatch(form))))) return;
      begin();
      setSaved(true);
    },
  };
}
