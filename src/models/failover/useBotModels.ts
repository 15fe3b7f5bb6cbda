/*
 * Holds the main model and the backups of one bot as an editable form and writes them to the
 * engine. The form starts from the bot in the engine state, and a save refreshes that state before
 * anything is sent. The main model is written first, then the backups, and a full refresh follows.
 * The outcome reaches the caller through the running and error values and a notice.
 */
import { setFallback } from '../../engine/endpoints/bots';
import { EngineError } from '../../engine/errors';
import type { ProviderInstance } from '../../engine/records/providerTypes';
import type { Bot, ModelSelection } from '../../engine/records/types';
import { translate } from '../../i18n/translate';
import { getMainThreadId } from '../../shell/engineState/threads/bots';
import type { EngineState } from '../../shell/engineState/types';
import { useAction } from '../../shell/kit/useAction';
import { useStore } from '../../shell/kit/useStore';
import { useSyncedForm } from '../../shell/kit/useSyncedForm';
import { instanceModelOptions, isOwnReadyInstance, isPractice } from '../instances';

/**
 * Returns one of the user's own models, or undefined if there is none. Used for a lent bot that
 * is set to its sponsor's model, which this form cannot select.
 */
function findOwnModel(instances: ProviderInstance[]): ModelSelection | undefined {
  const own = instances.find((one) => isOwnReadyInstance(one) && !isPractice(one));
  // An empty default falls through to the first listed option. If the instance has neither, the
  // result is undefined and no model is preselected.
  const model = own && (own.models.default || instanceModelOptions(own)[0]?.id);
  return model ? { instanceId: own.instanceId, model } : undefined;
}

interface BotModels {
  main: ModelSelection | undefined;
  chain: ModelSelection[];
}

const getBotModels = (
  { modelSelection, fallback }: Bot,
  instances: ProviderInstance[],
): BotModels => ({
  main: modelSelection?.instanceId.startsWith('sponsor:')
    ? findOwnModel(instances)
    : modelSelection,
  chain: fallback,
});

/** The main model and the backups of a bot while they are being edited. */
export function useBotModels(engine: EngineState, bot: Bot) {
  const instances = useStore(engine, (state) => state.instances);
  const { form, change, save: saveForm, isSaved } = useSyncedForm(getBotModels(bot, instances));
  const { running, run, error } = useAction();
  const { main, chain } = form;

  async function save(): Promise<void> {
    const loadSaved = async () => {
      // The refresh must come before the read below, or the form would be compared with old
      // values. A bot that is no longer in the list falls back to the one passed in.
      await engine.refreshBots();
      const latest = engine.get().bots.find(({ id }) => id === bot.id);
      return getBotModels(latest ?? bot, engine.get().instances);
    };
    const isDone = await run('saving', async () => {
      await saveForm(loadSaved, async (models) => {
        const threadId = getMainThreadId(bot);
        // A refused main model throws here, so the backups stay unwritten and no success notice
        // appears. Without a main model this step is skipped and just the chain is saved.
        if (models.main && !(await engine.saveModel(bot.id, threadId, models.main))) {
          throw new EngineError('Model was not saved', 409);
        }
        await setFallback(engine.api, bot.id, models.chain);
        await engine.refreshAll();
      });
    });
    if (isDone) engine.setNotice(translate('Основная модель и цепочка резервов сохранены'));
  }

  return {
    main,
    chain,
    isSaving: running !== null,
    isSaved,
    error,
    save,
    // The form uses undefined for "no model", so null is converted.
    chooseMain: (selection: ModelSelection | null) => change({ main: selection ?? undefined }),
    chooseBackups: (next: ModelSelection[]) => change({ chain: next }),
  };
}
