import { type FormEvent, useEffect, useState } from 'react';
import type { BotAppearance } from '../../../engine/botAppearance';
import { useAction } from '../../../shell/kit/useAction';
import { useWorkspace } from '../../../shell/screens/useWorkspace';

export interface NewBotFields {
  name: string;
  role: string;
  description: string;
  presetId: string;
}

const emptyFields: NewBotFields = { name: '', role: '', description: '', presetId: '' };

/** The fields and the submit action that all forms for a new bot share. */
export function useNewBot(onClose: () => void, initialFields: Partial<NewBotFields> = {}) {
  const { settingsStore, workspaceStore } = useWorkspace();
  const [fields, setFields] = useState<NewBotFields>({ ...emptyFields, ...initialFields });
  const { name, role, description, presetId } = fields;
  const { running, run, error } = useAction();
  const isBusy = running !== null;
  const isNamed = name.trim() !== '';

  useEffect(() => {
    void workspaceStore.loadPresets();
  }, [workspaceStore]);

  /** Calls `onCreated` with the new bot's id before the form closes. */
  function create(event: FormEvent, appearance: BotAppearance, onCreated?: (id: string) => void) {
    event.preventDefault();
    if (!isNamed) return;
    run('create', async () => {
      const { id } = await settingsStore.createBot({
        name: name.trim(),
        title: role.trim() || name.trim(),
        description: description.trim(),
        appearance,
        ...(presetId && { presetId }),
      });
      if (id !== null) onCreated?.(id);
      onClose();
    });
  }

  return {
    ...fields,
    change: (changedFields: Partial<NewBotFields>) =>
      setFields((current) => ({ ...current, ...changedFields })),
    isBusy,
    isNamed,
    error,
    create,
    /** A running request cannot be cancelled, so the form stays open. */
    close() {
      if (!isBusy) onClose();
    },
  };
}
