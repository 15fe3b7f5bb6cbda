/*
 * Merges a bot's name and description from the workspace with its separately fetched instructions
 * into one form that keeps a draft per bot. The fetched value drives the returned flags: undefined
 * means loading, null means unsupported, and text means loaded. Saving reads both sources again,
 * so that the patch holds only what differs from the latest stored texts.
 */
import { useState } from 'react';
import { getInstructions, patchBot } from '../../../engine/endpoints/bots';
import { engineErrorText } from '../../../engine/errorTexts';
import type { Bot } from '../../../engine/records/types';
import { useAction } from '../../../shell/kit/useAction';
import { useRefreshOnFocus } from '../../../shell/kit/useRefreshOnFocus';
import { useSyncedForm } from '../../../shell/kit/useSyncedForm';
import { useWorkspace } from '../../../shell/screens/useWorkspace';

export interface BotTexts {
  name: string;
  description: string;
  instructions: string;
}

/**
 * Null and undefined instructions both become an empty string, so the form holds strings in every
 * load state.
 */
const getTexts = (bot: Bot, instructions: string | null | undefined): BotTexts => ({
  name: bot.rawName ?? bot.name,
  description: bot.description,
  instructions: instructions ?? '',
});

/** Loads the texts of a bot and holds the user's unsaved changes. */
export function useInstructions(bot: Bot) {
  const { engine } = useWorkspace();
  /** Undefined while the instructions load. Null if the engine does not support instructions. */
  const [storedInstructions, setStoredInstructions] = useState<string | null>();
  const [loadError, setLoadError] = useState<string | null>(null);
  const { running, run, error } = useAction();
  const form = useSyncedForm(getTexts(bot, storedInstructions), {
    texts: ['name', 'description', 'instructions'],
    draftKey: `instructions ${bot.id}`,
  });

  const load = async () => {
    const instructions = await getInstructions(engine.api, bot.id);
    setStoredInstructions(instructions);
    return instructions;
  };
  // A failed refresh keeps the instructions loaded earlier. The returned `loadError` therefore
  // shows a failure only while nothing has loaded yet.
  const refresh = () => {
    setLoadError(null);
    return load().catch((cause) => setLoadError(engineErrorText(cause)));
  };
  useRefreshOnFocus(refresh);

  return {
    form,
    isLoading: storedInstructions === undefined,
    hasInstructions: storedInstructions !== null,
    loadError: storedInstructions === undefined ? loadError : null,
    retry: refresh,
    isSaving: running !== null,
    error,
    /** Resolves to whether the texts were saved. */
    async save(): Promise<boolean> {
      let isSaved = false;
      await run('save', async () => {
        let current = form.form;
        const loadSaved = async () => {
          // Calls `load` and not `refresh`, so that a failure rejects and stops the save instead
          // of ending up in `loadError`.
          const [instructions] = await Promise.all([load(), engine.refreshBots()]);
          const latestBot = engine.get().bots.find(({ id }) => id === bot.id) ?? bot;
          current = getTexts(latestBot, instructions);
          return current;
        };
        isSaved = await form.save(loadSaved, async (texts) => {
          // Sends only the changed fields, because the displayed texts may differ from the stored
          // ones.
          const fields = Object.entries(texts);
          // If only the description differs from `current`, the request body is just `{
          // description }`.
          const changes = fields.filter(([name, text]) => text !== current[name as keyof BotTexts]);
          if (changes.length === 0) return;
          await patchBot(engine.api, bot.id, Object.fromEntries(changes));
          // Null has to stay null, or `hasInstructions` would turn true for an engine without
          // instructions.
          setStoredInstructions((stored) => (stored === null ? null : texts.instructions));
          await engine.refreshBots();
        });
      });
      return isSaved;
    },
  };
}
