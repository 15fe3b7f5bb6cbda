import { useEffect, useState } from 'react';
import { getInstructions, patchBot } from '../../../engine/endpoints/bots';
import { engineErrorText } from '../../../engine/errorTexts';
import type { Bot } from '../../../engine/records/types';
import { useAction } from '../../../shell/kit/useAction';
import { useWorkspace } from '../../../shell/screens/useWorkspace';

export interface BotTexts {
  name: string;
  description: string;
  instructions: string;
}

/** Unsaved changes by bot id. They survive closing the dialog. */
const unsavedChanges = new Map<string, Partial<BotTexts>>();

/** Loads the texts of a bot and holds the user's unsaved changes. */
export function useInstructions(bot: Bot) {
  const { engine } = useWorkspace();
  /** Undefined while the instructions load. Null if the engine does not support instructions. */
  const [storedInstructions, setStoredInstructions] = useState<string | null>();
  const [loadError, setLoadError] = useState<string | null>(null);
  const [attempt, setAttempt] = useState(0);
  const [changes, setChanges] = useState<Partial<BotTexts>>(() => unsavedChanges.get(bot.id) ?? {});
  const { running, run, error } = useAction();

  // biome-ignore lint/correctness/useExhaustiveDependencies: `attempt` loads again
  useEffect(() => {
    let isCurrent = true;
    setLoadError(null);
    getInstructions(engine.api, bot.id).then(
      (text) => isCurrent && setStoredInstructions(text),
      (cause) => isCurrent && setLoadError(engineErrorText(cause)),
    );
    return () => {
      isCurrent = false;
    };
  }, [engine, bot.id, attempt]);

  const saved = {
    name: bot.rawName ?? bot.name,
    description: bot.description,
    instructions: storedInstructions ?? '',
  };
  const storeChanges = (newChanges: Partial<BotTexts>) => {
    if (Object.keys(newChanges).length > 0) unsavedChanges.set(bot.id, newChanges);
    else unsavedChanges.delete(bot.id);
    setChanges(newChanges);
  };

  return {
    texts: { ...saved, ...changes },
    isLoading: storedInstructions === undefined,
    hasInstructions: storedInstructions !== null,
    loadError,
    retry: () => setAttempt(attempt + 1),
    isChanged: Object.keys(changes).length > 0,
    isSaving: running !== null,
    error,
    change(field: keyof BotTexts, text: string): void {
      const { [field]: _, ...others } = changes;
      storeChanges(text === saved[field] ? others : { ...others, [field]: text });
    },
    /**
     * Sends only the changed fields, because the displayed texts may differ from the stored ones.
     */
    save: () =>
      run('save', async () => {
        await patchBot(engine.api, bot.id, changes);
        if (changes.instructions !== undefined) setStoredInstructions(changes.instructions);
        storeChanges({});
        await engine.refreshBots();
      }),
  };
}
