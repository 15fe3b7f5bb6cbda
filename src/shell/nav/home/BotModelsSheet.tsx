/*
 * Lets the user choose the main model of a bot and its backup models. BotModelsSheet draws the
 * header and the buttons, and shows either a note, when useSharedBotFor returns something for the
 * bot, or ModelForm. The form takes its values from useBotModels and hands each choice back to
 * that hook, which also does the saving and reports its progress and errors. Below the selects,
 * Subscriptions lists the accounts for information only.
 */
import { Settings, Share, X } from 'lucide-react';
import type { ProviderInstance } from '../../../engine/records/providerTypes';
import { shareableInstances } from '../../../engine/records/shareableInstances';
import type { Bot } from '../../../engine/records/types';
import { useI18n } from '../../../i18n/I18nProvider';
import { instanceFamily, providerAccountLabel, shortModelLabel } from '../../../models/accounts';
import { addBackup, setBackup, suggestBackup } from '../../../models/failover/backupChain';
import { ModelSelect } from '../../../models/failover/ModelSelect';
import { agentFamilyNames, groupModelOptions } from '../../../models/failover/modelChoices';
import { SaveOutcome } from '../../../models/failover/SaveOutcome';
import { useBotModels } from '../../../models/failover/useBotModels';
import { instanceModelOptions } from '../../../models/instances';
import { openShareSheet } from '../../../sharing/shareBot';
import { useSharedBotFor } from '../../../sharing/useSharedBotFor';
import { Button } from '../../kit/Button';
import { IconButton } from '../../kit/IconButton';
import { Row } from '../../kit/Row';
import { Spinner } from '../../kit/Spinner';
import { useStore } from '../../kit/useStore';
import { useWorkspace } from '../../screens/useWorkspace';
import { BotHeader, BottomSheet } from './BottomSheet';
import './BotModelsSheet.css';

interface BotModelsSheetProps {
  bot: Bot;
  onClose: () => void;
  /**
   * Without it the settings button is left out.
   */
  onOpenBotSettings?: () => void;
  /**
   * Passed on to ModelForm, which shows its connect button only when this is set.
   */
  onConnectAI?: () => void;
}

/**
 * Gives the short name of a model. When the account does not list the id, or lists it with an
 * empty label, the id itself is shortened instead.
 */
function modelName(instance: ProviderInstance, model: string): string {
  const option = instanceModelOptions(instance).find(({ id }) => id === model);
  return shortModelLabel(option?.label || model);
}

/** The connected accounts whose models the user can choose. */
function Subscriptions({ instances }: { instances: ProviderInstance[] }) {
  const { t } = useI18n();
  // The heading counts this filtered list, not all instances.
  const ready = shareableInstances(instances);
  if (ready.length === 0) return null;
  const families = new Map(agentFamilyNames());
  return (
    <section className="mv4-subs" data-mv4-subs="">
      <h3>
        {t('mv4.subs')} <em>{ready.length}</em>
      </h3>
      <div className="rows rows--plain">
        {ready.map((instance) => {
          const family = instanceFamily(instance);
          // ModelForm builds the label of a suggested account from the same filtered list, so an
          // account has the same name in both places.
          const account = providerAccountLabel(instance, ready);
          // Destructuring a string takes its first character. The family "other" uses the
          // account's own label, so "Practice" gives P. An unknown family or an empty label leaves
          // the letter undefined and the tile blank.
          const [letter] = (family === 'other' ? account : families.get(family)) ?? '';
          // The note under an account names its first three models at most.
          const models = instanceModelOptions(instance).slice(0, 3);
          return (
            <Row
              key={instance.instanceId}
              className="mv4-subs__row"
              data-mv4-sub={instance.instanceId}
              mark={
                <span className={`mv4-subs__tile mv4-subs__tile--${family}`} aria-hidden="true">
                  {letter?.toUpperCase()}
                </span>
              }
              title={<strong>{account}</strong>}
              note={models.map(({ id, label }) => shortModelLabel(label || id)).join(', ')}
            />
          );
        })}
      </div>
    </section>
  );
}

/**
 * Nothing here is kept in local state: the selects show what useBotModels holds, and Save stays
 * disabled until there is a main model and while a save is running.
 */
function ModelForm({ bot, onClose, onConnectAI }: BotModelsSheetProps) {
  const { t } = useI18n();
  const { engine } = useWorkspace();
  // The selects get the unfiltered list, whereas Subscriptions filters it itself.
  const instances = useStore(engine, (state) => state.instances);
  const models = useBotModels(engine, bot);
  // The chain is ordered: chain[0] fills the first backup select and chain[1] the second. A choice
  // goes through setBackup and not straight into its place, because the chain has no gaps. With an
  // empty chain, a model chosen as the second backup turns up as the first.
  const { main, chain } = models;
  // Worked out again at each render from the current choices, so a changed main model or an
  // accepted suggestion brings another one or none.
  const twin = suggestBackup(instances, main, chain);
  return (
    <>
      <ModelSelect
        id={`mv4-${bot.id}-main`}
        label={t('mv4.main_model')}
        value={main ?? null}
        instances={instances}
        none={t('mv4.not_selected')}
        onChange={models.chooseMain}
        accent
      />
      <p className="mv4-hint">{t('mv4.reserve_hint')}</p>
      {twin && (
        <div className="mv4-suggest" data-mv4-suggest="">
          <span>
            {t('mv4.suggest', {
              value0: modelName(twin.instance, twin.selection.model),
              value1: providerAccountLabel(twin.instance, shareableInstances(instances)),
            })}
          </span>
          <Button size="sm" onClick={() => models.chooseBackups(addBackup(chain, twin.selection))}>
            {t('mv4.yes')}
          </Button>
        </div>
      )}
      {[0, 1].map((place) => (
        <ModelSelect
          key={place}
          id={`mv4-${bot.id}-reserve-${place + 1}`}
          label={t('mv4.reserve', { value0: place + 1 })}
          value={chain[place] ?? null}
          instances={instances}
          none={t('mv4.none')}
          onChange={(selection) => models.chooseBackups(setBackup(chain, place, selection))}
        />
      ))}
      {groupModelOptions(instances).length === 0 && <p className="mv4-hint">{t('mv4.no_subs')}</p>}
      <Subscriptions instances={instances} />
      <SaveOutcome error={models.error} saved={models.isSaved ? t('mv4.saved') : null} />
      <Button
        variant="primary"
        className="mv4-primary"
        data-mv4-save=""
        disabled={!main || models.isSaving}
        onClick={models.save}
      >
        {models.isSaving && <Spinner />}
        {t('mv4.save')}
      </Button>
      {onConnectAI && (
        <Button
          variant="ghost"
          className="mv4-ghost"
          data-mv4-connect=""
          onClick={() => {
            // onConnectAI still runs after this call, because the handler holds the props of the
            // render it came from even if the sheet unmounts.
            onClose();
            onConnectAI();
          }}
        >
          {t('mv4.connect_more')}
        </Button>
      )}
    </>
  );
}

/** The main model of a bot, and the backup models that replace it when it is unavailable. */
export function BotModelsSheet(props: BotModelsSheetProps) {
  const { t } = useI18n();
  const { engine } = useWorkspace();
  const { bot, onClose, onOpenBotSettings } = props;
  const instances = useStore(engine, (state) => state.instances);
  // A bot without a model selection passes undefined here. While the result is set, ModelForm is
  // not mounted at all, so there is neither a select nor a Save button to use.
  const shared = useSharedBotFor(bot, instances, bot.modelSelection?.instanceId);

  // Closes this sheet before the share sheet opens, in the same order as the other buttons that
  // lead away from here.
  const share = () => {
    onClose();
    openShareSheet(bot.id);
  };
  return (
    <BottomSheet
      className="mv4-sheet--tall"
      dataAttributes={{ 'data-mv4-bot-models': bot.id }}
      label={t('mv4.models_of', { value0: bot.name })}
      onClose={onClose}
    >
      <BotHeader bot={bot}>
        <IconButton className="mv4-ci" label={t('Закрыть')} onClick={() => onClose()}>
          <X aria-hidden="true" />
        </IconButton>
      </BotHeader>
      <div className="mv4-botsheet__actions">
        {onOpenBotSettings && (
          <Button
            data-mv4-bot-settings=""
            onClick={() => {
              onClose();
              onOpenBotSettings();
            }}
          >
            <Settings aria-hidden="true" />
            {t('mv4.bot_settings')}
          </Button>
        )}
        <Button data-mv4-bot-share="" onClick={share}>
          <Share aria-hidden="true" />
          {t('mv4.share_bot')}
        </Button>
      </div>
      {shared ? (
        <p className="mv4-note" data-mv4-sponsor-locked="">
          {t('mv4.shared_locked')}
        </p>
      ) : (
        <ModelForm {...props} />
      )}
    </BottomSheet>
  );
}
