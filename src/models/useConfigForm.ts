import type { FormEvent } from 'react';
import type { EngineConfig } from '../engine/records/providerTypes';
import { useAction } from '../shell/kit/useAction';
import { useWorkspace } from '../shell/screens/useWorkspace';
import { useConfigValues } from './useConfigValues';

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
      event.preventDefault();
      await run('save', () => save((values) => settingsStore.saveConfig(toPatch(values))));
    },
  };
}
