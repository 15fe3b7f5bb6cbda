import type { Bot, ModelSelection } from '../../engine/records/types';
import { useI18n } from '../../i18n/I18nProvider';
import {
  chooseGrantModel,
  GrantModelRefusal,
  notSaved,
} from '../../sharing/guest/chooseGrantModel';
import {
  currentSponsoredModel,
  grantModelOptions,
  guestInstanceOf,
  mayUseModel,
} from '../../sharing/guest/grantModels';
import { shareDetails } from '../../sharing/guest/share';
import { useShareDetails } from '../../sharing/guest/useShareDetails';
import { useAction } from '../../shell/kit/useAction';
import { useWorkspace } from '../../shell/screens/useWorkspace';

/** Between which models of its sponsor a bot can be switched, and the switch. */
export function useSponsoredModel(
  bot: Bot,
  current: ModelSelection | undefined,
  save: (selection: ModelSelection) => Promise<boolean>,
) {
  const { t } = useI18n();
  const { engine } = useWorkspace();
  const share = useShareDetails(bot);
  const { running, run, error } = useAction((failure) =>
    t(failure instanceof GrantModelRefusal ? failure.key : notSaved),
  );
  if (!share) return null;

  const isOfShare = !current?.instanceId || current.instanceId === guestInstanceOf(share);
  const find = () => {
    const now = engine.get().bots.find(({ id }) => id === bot.id);
    return now ? shareDetails(now) : null;
  };
  return {
    share,
    saving: running,
    error,
    models: grantModelOptions(share, isOfShare ? current?.model : undefined),
    shown: currentSponsoredModel(share, current),
    /** Resolves to the choice once it is saved. */
    async choose(model: string, name: string): Promise<ModelSelection | null> {
      if (!mayUseModel(share, model) || (isOfShare && model === current?.model)) return null;
      let saved: ModelSelection | null = null;
      await run(name, async () => {
        const chosen = await chooseGrantModel(bot.id, model, find);
        if (!(await save(chosen))) throw new GrantModelRefusal(notSaved);
        saved = chosen;
      });
      return saved;
    },
  };
}
