/*
 * Lets a guest pick among the models shared with a lent bot. It reads the share details, works out
 * which model is current and returns null while there is no share. Its choose function first asks
 * the grant for the model, then stores the resulting selection through save, and failures of
 * either step end up as a translated error.
 */
import type { Bot, ModelSelection } from '../../engine/records/types';
import { useI18n } from '../../i18n/I18nProvider';
import {
  chooseGrantModel,
  GrantModelError,
  modelNotSavedText,
} from '../../sharing/guest/chooseGrantModel';
import {
  currentSponsoredModel,
  getGuestInstanceId,
  grantModelOptions,
  isModelAllowed,
} from '../../sharing/guest/grantModels';
import { getShareDetails } from '../../sharing/guest/shareDetails';
import { useShareDetails } from '../../sharing/guest/useShareDetails';
import { useAction } from '../../shell/kit/useAction';
import { useWorkspace } from '../../shell/screens/useWorkspace';

/** The models that the sponsor of a lent bot has shared, and the function that selects one. */
export function useSponsoredModel(
  bot: Bot,
  current: ModelSelection | undefined,
  save: (selection: ModelSelection) => Promise<boolean>,
) {
  const { t } = useI18n();
  const { engine } = useWorkspace();
  const share = useShareDetails(bot);
  const { running, run, error } = useAction((failure) =>
    t(failure instanceof GrantModelError ? failure.key : modelNotSavedText),
  );
  if (!share) return null;

  // A selection without an account counts as shared. If the bot runs on another account, an equal
  // model name there does not count as the current one, so choose still accepts it.
  const isSharedModel = !current?.instanceId || current.instanceId === getGuestInstanceId(share);
  // Looks the bot up again at each call, since the bot captured at render may be outdated by then.
  // Gives null if the bot is gone.
  const findShare = () => {
    const now = engine.get().bots.find(({ id }) => id === bot.id);
    return now ? getShareDetails(now) : null;
  };
  return {
    share,
    saving: running,
    error,
    models: grantModelOptions(share, isSharedModel ? current?.model : undefined),
    shown: currentSponsoredModel(share, current),
    /** Resolves to the selection after it has been saved, else to null. */
    async choose(model: string, name: string): Promise<ModelSelection | null> {
      if (!isModelAllowed(share, model) || (isSharedModel && model === current?.model)) return null;
      let saved: ModelSelection | null = null;
      await run(name, async () => {
        const chosen = await chooseGrantModel(bot.id, model, findShare);
        // A refused save only resolves to false, so it is thrown here to produce an error and to
        // leave saved at null.
        if (!(await save(chosen))) throw new GrantModelError(modelNotSavedText);
        saved = chosen;
      });
      return saved;
    },
  };
}
