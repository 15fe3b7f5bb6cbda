import { type FormEvent, useEffect, useState } from 'react';
import type { BotAppearance } from '../../../engine/botAppearance';
import { useAction } from '../../../shell/kit/useAction';
import { useWorkspace } from '../../../shell/screens/useWorkspace';

export interface NewBotWords {
  name: string;
  role: string;
  description: string;
  presetId: string;
}

const nothing: NewBotWords = { name: '', role: '', description: '', presetId: '' };

/** What every form for a new bot asks for, and the way from there to the bot. */
export function useNewBot(onClose: () => void, start: Partial<NewBotWords> = {}) {
  const { settingsStore, workspaceStore } = useWorkspace();
  const [words, setWords] = useState<NewBotWords>({ ...nothing, ...start });
  const { name, role, description, presetId } = words;
  const { running, run, error } = useAction();
  const isBusy = running !== null;
  const isNamed = name.trim() !== '';

  useEffect(() => {
    void workspaceStore.loadPresets();
  }, [workspaceStore]);

  /** `onMade` hears the id as soon as the bot is there, before the form closes. */
  function create(event: FormEvent, appearance: BotAppearance, onMade?: (id: string) => void) {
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
      if (id !== null) onMade?.(id);
      onClose();
    });
  }

  return {
    ...words,
    change: (changed: Partial<NewBotWords>) => setWords((now) => ({ ...now, ...changed })),
    isBusy,
    isNamed,
    error,
    create,
    /** A request on its way cannot be taken back. */
    close() {
      if (!isBusy) onClose();
    },
  };
}
