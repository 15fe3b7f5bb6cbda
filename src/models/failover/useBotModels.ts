import { useState } from 'react';
import { setFallback } from '../../engine/endpoints/bots';
import { EngineError } from '../../engine/errors';
import type { ProviderInstance } from '../../engine/records/providerTypes';
import type { Bot, ModelSelection } from '../../engine/records/types';
import { translate } from '../../i18n/translate';
import { getMainThreadId } from '../../shell/engineState/threads/bots';
import type { EngineState } from '../../shell/engineState/types';
import { useAction } from '../../shell/kit/useAction';
import { instanceModelOptions, isOwnReadyInstance, isPractice } from '../instances';

/**
 * Returns one of the user's own models, or undefined if there is none. Used for a lent bot that
 * is set to its sponsor's model, which this form cannot select.
 */
function findOwnModel(instances: ProviderInstance[]): ModelSelection | undefined {
  const own = instances.find((one) => isOwnReadyInstance(one) && !isPractice(one));
  const model = own && (own.models.default || instanceModelOptions(own)[0]?.id);
  return model ? { instanceId: own.instanceId, model } : undefined;
}

/** The main model and the backups of a bot while they are being edited. */
export function useBotModels(engine: EngineState, bot: Bot) {
  const [main, setMain] = useState(() =>
    bot.modelSelection?.instanceId.startsWith('sponsor:')
      ? findOwnModel(engine.get().instances)
      : bot.modelSelection,
  );
  const [chain, setChain] = useState(bot.fallback);
  const [isSaved, setIsSaved] = useState(false);
  const { running, run, error } = useAction();

  async function save(): Promise<void> {
    if (!main) return;
    setIsSaved(false);
    const isDone = await run('saving', async () => {
      if (!(await engine.saveModel(bot.id, getMainThreadId(bot), main))) {
        throw new EngineError('Model was not saved', 409);
      }
      await setFallback(engine.api, bot.id, chain);
      await engine.refreshAll();
    });
    if (!isDone) return;
    setIsSaved(true);
    engine.setNotice(translate('Основная модель и цепочка резервов сохранены'));
  }

  return {
    main,
    chain,
    isSaving: running !== null,
    isSaved,
    error,
    save,
    chooseMain(selection: ModelSelection | null) {
      setMain(selection ?? undefined);
      setIsSaved(false);
    },
    chooseBackups(next: ModelSelection[]) {
      setChain(next);
      setIsSaved(false);
    },
  };
}
