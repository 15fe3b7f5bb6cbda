/*
 * Connects forms for parts of the engine's configuration to the workspace. `useConfigValues`
 * converts the configuration into form fields and supplies a way to read it again for saving.
 * `useConfigForm` builds on it and adds the submit handler, the running state and the error.
 */
import type { FormEvent } from 'react';
import { getConfig } from '../engine/endpoints/config';
import type { EngineConfig } from '../engine/records/providerTypes';
import type { FieldGroups } from '../shell/kit/formEdits';
import { useAction } from '../shell/kit/useAction';
import { useSyncedForm } from '../shell/kit/useSyncedForm';
import { useWorkspace } from '../shell/screens/useWorkspace';

/** The fields of a form that edits a part of the engine's configuration. */
export function useConfigValues<Config extends EngineConfig | null, Form extends object>(
  config: Config,
  toForm: (config: NoInfer<Config> | EngineConfig) => Form,
  groups?: FieldGroups<Form>,
) {
  const { engine } = useWorkspace();
  const { save, ...fields } = useSyncedForm(toForm(config), { groups });
  return {
    ...fields,
    // Passes on a function that fetches the configuration from the engine, so saving does not
    // depend on the `config` of the last render.
    save: (send: (form: Form) => Promise<unknown>) =>
      save(async () => toForm(await getConfig(engine.api)), send),
  };
}

/** A form for a part of the engine's configuration. */
export function useConfigForm<Config extends EngineConfig | null, Form extends object>(
  config: Config,
  toForm: (config: NoInfer<Config> | EngineConfig) => Form,
  toPatch: (form: Form) => object,
) {
  const { settingsStore } = useWorkspace();
  const { form, isSaved, change, save } = useConfigValues(config, toForm);
  const { running, run, error } = useAction();
  return {
    form,
    isSaved,
    isSaving: running !== null,
    error,
    change,
    async save(event: FormEvent) {
      // Stops the browser from submitting the form itself, which would load a page.
      event.preventDefault();
      // The patch is built from the `values` that `save` hands over, not from the rendered `form`.
      await run('save', () => save((values) => settingsStore.saveConfig(toPatch(values))));
    },
  };
}
