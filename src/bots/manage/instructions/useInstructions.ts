import { useEffect, useState } from 'react';
import { getInstructions, patchBot } from '../../../engine/endpoints/bots';
import { engineErrorText } from '../../../engine/errorTexts';
import type { Bot } from '../../../engine/records/types';
import { useAction } from '../../../shell/kit/useAction';
import { useWorkspace } from '../../../shell/screens/useWorkspace';

export interface BotWords {
  name: string;
  description: string;
  instructions: string;
}

/** What was typed and not saved outlives the window, by bot. */
const unsaved = new Map<string, Partial<BotWords>>();

/** What a bot is told, as the engine has it and as the user has changed it. */
export function useInstructions(bot: Bot) {
  const { engine } = useWorkspace();
  /** Undefined until the engine has answered. */
  const [told, setTold] = useState<string | null>();
  const [loadError, setLoadError] = useState<string | null>(null);
  const [attempt, setAttempt] = useState(0);
  const [changes, setChanges] = useState<Partial<BotWords>>(() => unsaved.get(bot.id) ?? {});
  const { running, run, error } = useAction();

  // biome-ignore lint/correctness/useExhaustiveDependencies: each attempt loads anew
  useEffect(() => {
    let isCurrent = true;
    setLoadError(null);
    getInstructions(engine.api, bot.id).then(
      (text) => isCurrent && setTold(text),
      (failure) => isCurrent && setLoadError(engineErrorText(failure)),
    );
    return () => {
      isCurrent = false;
    };
  }, [engine, bot.id, attempt]);

  const saved = {
    name: bot.rawName ?? bot.name,
    description: bot.description,
    instructions: told ?? '',
  };
  const keep = (next: Partial<BotWords>) => {
    if (Object.keys(next).length > 0) unsaved.set(bot.id, next);
    else unsaved.delete(bot.id);
    setChanges(next);
  };

  return {
    words: { ...saved, ...changes },
    isLoading: told === undefined,
    hasInstructions: told !== null,
    loadError,
    retry: () => setAttempt(attempt + 1),
    isChanged: Object.keys(changes).length > 0,
    isSaving: running !== null,
    error,
    change(field: keyof BotWords, text: string): void {
      const { [field]: _, ...others } = changes;
      keep(text === saved[field] ? others : { ...others, [field]: text });
    },
    /** Sends only what was changed: what is shown of the rest may be worded for the reader. */
    save: () =>
      run('save', async () => {
        await patchBot(engine.api, bot.id, changes);
        if (changes.instructions !== undefined) setTold(changes.instructions);
        keep({});
        await engine.refreshBots();
      }),
  };
}
