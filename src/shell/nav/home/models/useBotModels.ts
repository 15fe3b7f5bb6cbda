/*
 * Holds an unsaved copy of a bot's main model and backup chain, together with the progress and
 * outcome of saving. Edits change only the copy and clear the saved mark. Saving sends the main
 * model, then the chain, then refreshes the engine state, and a failure at any step ends up as an
 * error text.
 */
import { useState } from 'react';
import { EngineError } from '../../../../engine/errors';
import { engineErrorText } from '../../../../engine/errorTexts';
import type { Bot, ModelSelection } from '../../../../engine/records/types';
import { translate } from '../../../../i18n/translate';
import { mainThreadOf } from '../../../engineState/bots';
import type { EngineState } from '../../../engineState/types';

/** The choice of a bot's models until it is saved. */
export function useBotModels(engine: EngineState, bot: Bot) {
  // The bot's value is used on the first render only, so a refresh of the engine does not
  // overwrite a choice in progress.
  const [main, setMain] = useState(bot.modelSelection);
  const [chain, setChain] = useState(bot.fallback);
  const [isSaving, setIsSaving] = useState(false);
  const [isSaved, setIsSaved] = useState(false);
  const [error, setError] = useState<string | null>(null);

  async function save(): Promise<void> {
    if (!main || isSaving) return;
    setIsSaving(true);
    setIsSaved(false);
    setError(null);
    try {
      // A refusal comes back as a falsy result. Throwing sends it through the same `catch` as a
      // failed request, and the chain is then not sent.
      if (!(await engine.saveModel(bot.id, mainThreadOf(bot), main))) {
        throw new EngineError('Model was not saved', 409);
      }
      await engine.api.setFallback(bot.id, chain);
      await engine.refreshAll();
      setIsSaved(true);
      engine.setNotice(translate('Основная модель и цепочка резервов сохранены'));
    } catch (failure) {
      setError(engineErrorText(failure));
    } finally {
      // Runs after success and failure alike; otherwise the guard at the top would block every
      // later attempt.
      setIsSaving(false);
    }
  }

  return {
    main,
    chain,
    isSaving,
    isSaved,
    error,
    save,
    chooseMain(selection: ModelSelection | null) {
      // The state uses `undefined` for no model, and `save` does nothing until one is chosen.
      setMain(selection ?? undefined);
      setIsSaved(false);
    },
    chooseBackups(next: ModelSelection[]) {
      setChain(next);
      setIsSaved(false);
    },
  };
}
