/*
 * Turns the bots and accounts of the store into one native select that holds the ready models, the
 * current choice if it is not among them, and an entry for connecting an account. A picked value
 * goes through change, which either calls onConnect or looks the key up in the ready list and
 * saves its selection. The new selection then comes back through the store. A bot shared by a
 * sponsor leaves early and gets a chooser of its own.
 */
import type { ModelSelection } from '../../engine/records/types';
import { useI18n } from '../../i18n/I18nProvider';
import { useSharedBotFor } from '../../sharing/useSharedBotFor';
import { getMainThreadId } from '../../shell/engineState/threads/bots';
import { FormError } from '../../shell/kit/FormError';
import { SelectBox } from '../../shell/kit/SelectBox';
import { useStore } from '../../shell/kit/useStore';
import { useWorkspace } from '../../shell/screens/useWorkspace';
import { NoToolsNote } from '../chooser/NoToolsNote';
import { SponsoredModelChooser } from '../chooser/SponsoredModelChooser';
import { useModelSaving } from '../chooser/useModelSaving';
import { listModelChoices } from '../failover/modelChoices';
import { selectionKey } from '../selection';
import { ConnectStatus, findUnreadyInstance } from './ConnectStatus';
import { getThreadModel } from './threadModel';
import './BotModelPicker.css';

/**
 * Shares the option values with selection keys such as 'home::gpt', so it must never equal one of
 * them.
 */
const CONNECT = 'connect';

interface BotModelPickerProps {
  botId: string;
  threadId: string;
  /**
   * Without it the connect entry is left out of the list.
   */
  onConnect?: () => void;
}

/** Selects the model of a thread from a single list. */
export function BotModelPicker({ botId, threadId, onConnect }: BotModelPickerProps) {
  const { t } = useI18n();
  const { engine } = useWorkspace();
  const bot = useStore(engine, (state) => state.bots.find(({ id }) => id === botId));
  const instances = useStore(engine, (state) => state.instances);
  const { saving, error, choose } = useModelSaving((selection) =>
    engine.saveModel(botId, threadId, selection),
  );
  // The test for undefined also lets the next line read bot.modelSelection without another check.
  const isMain = bot !== undefined && threadId === getMainThreadId(bot);
  // Only the main chat falls back to the model of the bot. Another chat without its own model
  // keeps an undefined selection, so the list can say that it follows the bot.
  const selection = getThreadModel(bot, threadId) ?? (isMain ? bot.modelSelection : undefined);
  // The hooks stay above the early return, because their order must not change when a bot becomes
  // shared.
  const shared = useSharedBotFor(bot, instances, selection?.instanceId);
  if (bot && shared) {
    // Goes straight to the engine, so the saving and error state above plays no part for a shared
    // bot.
    const save = (next: ModelSelection) => engine.saveModel(botId, threadId, next);
    return <SponsoredModelChooser bot={bot} current={selection} save={save} />;
  }

  const ready = listModelChoices(instances).map(({ key, selection, instance, option }) => ({
    key,
    selection,
    label: `${instance.displayName} · ${option.label || option.id}`,
  }));
  // The empty key matches the disabled placeholder option, which is rendered only while there is
  // no selection.
  const key = selection ? selectionKey(selection) : '';
  const chosen = ready.find((choice) => choice.key === key);
  const account = instances.find(({ instanceId }) => instanceId === selection?.instanceId);
  // Keeps a choice visible that is not in the ready list, as the select would otherwise hold a
  // value without an option. For an unknown account 'gone' with the model 'old' it falls back to
  // the id and starts with 'gone · old'.
  const missingLabel =
    selection &&
    !chosen &&
    t('{value0} · {value1} · нужен вход', {
      value0: account?.displayName ?? selection.instanceId,
      value1: selection.model,
    });
  // Stays undefined when the account is not in the list at all, so such a selection gets the label
  // above but no status button.
  const unready = findUnreadyInstance(instances, selection);
  const getEmptyLabel = () => {
    const model = bot?.modelSelection?.model;
    if (model) return t('Как у бота: {value0}', { value0: model });
    return ready.length > 0 ? t('Выберите модель') : t('Модель не выбрана');
  };

  const change = async (next: string) => {
    // Returns before a save. The select is controlled by key, so it shows the previous choice
    // again afterwards.
    if (next === CONNECT) return onConnect?.();
    const choice = ready.find((one) => one.key === next);
    // A value that is not in the ready list, or that is already selected, is ignored.
    if (choice && next !== key) await choose(choice.selection, next);
  };

  return (
    <div className={unready ? 'bot-model-picker needs-connection' : 'bot-model-picker'}>
      <SelectBox
        aria-label={t('Модель для {value0}', { value0: bot?.name ?? t('бот') })}
        title={chosen?.label ?? (missingLabel || undefined)}
        value={key}
        disabled={!bot || saving !== null}
        onChange={(event) => change(event.target.value)}
      >
        {!selection && (
          <option value="" disabled>
            {getEmptyLabel()}
          </option>
        )}
        {missingLabel && (
          <optgroup label={t('Текущий выбор')}>
            <option value={key}>{missingLabel}</option>
          </optgroup>
        )}
        {ready.length > 0 && (
          <optgroup label={t('Готовы к работе')}>
            {ready.map((choice) => (
              <option key={choice.key} value={choice.key}>
                {choice.label}
              </option>
            ))}
          </optgroup>
        )}
        {onConnect && (
          <optgroup label={t('Подключение')}>
            <option value={CONNECT}>{t('Подключить ИИ или управлять им…')}</option>
          </optgroup>
        )}
      </SelectBox>
      {unready && <ConnectStatus instance={unready} onConnect={onConnect} />}
      <NoToolsNote instance={account} selection={selection} />
      {error && <FormError>{error}</FormError>}
    </div>
  );
}
