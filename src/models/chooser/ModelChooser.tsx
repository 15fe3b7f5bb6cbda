/*
 * Lets the user choose account, model and level for a thread in up to three steps. A shared bot
 * gets the sponsored chooser; for others the steps are derived on each render from the instances,
 * the starter access, the saved selection and the operator picked on screen. Picking an operator
 * changes local state only, while choosing a model or level goes through one `save` function.
 * After an accepted save the parent is notified, and the checked options follow the `current`
 * prop.
 */
import { useState } from 'react';
import type { ProviderInstance } from '../../engine/records/providerTypes';
import type { Bot, ModelSelection } from '../../engine/records/types';
import { useI18n } from '../../i18n/I18nProvider';
import { useSharedBotFor } from '../../sharing/useSharedBotFor';
import { Button } from '../../shell/kit/Button';
import { FormError } from '../../shell/kit/FormError';
import { RadioGroup } from '../../shell/kit/RadioGroup';
import { useStore } from '../../shell/kit/useStore';
import { Screen } from '../../shell/screens/Screen';
import { useWorkspace } from '../../shell/screens/useWorkspace';
import { modelLevelChoice } from '../instances';
import { modelSelectionLabelParts } from '../selection';
import { useStarterAccess } from '../starter/useStarterAccess';
import { ChooserStep } from './ChooserStep';
import { changeModel } from './changeSelection';
import { LevelChoice } from './LevelChoice';
import { ModelList } from './ModelList';
import { NoToolsNote } from './NoToolsNote';
import { findOperator, listOperators } from './operators';
import { SponsoredModelChooser } from './SponsoredModelChooser';
import { useModelSaving } from './useModelSaving';
import './ModelChooser.css';

/**
 * `current` is the saved selection and is owned by the parent. `saveModel` replaces saving through
 * the engine and must resolve to whether the selection was accepted.
 */
interface ModelChooserProps {
  bot: Bot;
  threadId: string;
  current: ModelSelection | undefined;
  onConnect?: () => void;
  /** Called after each saved selection, with whether its model has effort levels or variants. */
  onSaved?: (selection: ModelSelection, hasLevels: boolean) => void;
  saveModel?: (selection: ModelSelection) => Promise<boolean>;
  onOpenLimits?: () => void;
}

/**
 * Selects the provider account, the model and the effort of a thread. Each selection is saved at
 * once.
 */
export function ModelChooser(props: ModelChooserProps) {
  const { engine } = useWorkspace();
  const instances = useStore(engine, (state) => state.instances);
  const shared = useSharedBotFor(props.bot, instances, props.current?.instanceId);
  // The split into two components keeps the hooks of `OwnModels` out of this conditional return,
  // since React needs the same hooks in the same order on every render.
  if (!shared) return <OwnModels {...props} instances={instances} />;
  const { bot, threadId, current, saveModel, onSaved } = props;
  const save = (selection: ModelSelection) => engine.saveModel(bot.id, threadId, selection);
  return (
    <SponsoredModelChooser bot={bot} current={current} save={saveModel ?? save} onSaved={onSaved} />
  );
}

function OwnModels({
  bot,
  threadId,
  current,
  onConnect,
  onSaved,
  saveModel,
  onOpenLimits,
  instances,
}: ModelChooserProps & { instances: ProviderInstance[] }) {
  const { t } = useI18n();
  const { engine } = useWorkspace();
  // The operator opened by the user, or null until one is picked. It can differ from the account
  // of the saved selection.
  const [picked, setPicked] = useState<string | null>(null);
  const [filter, setFilter] = useState('');
  const { saving, error, choose } = useModelSaving(
    saveModel ?? ((selection) => engine.saveModel(bot.id, threadId, selection)),
  );
  const starter = useStarterAccess();
  const operators = listOperators(instances, starter);
  // Passes both the picked operator and the saved account, so that the view has something to open
  // on before the user picks anything.
  const operator = findOperator(operators, picked, current?.instanceId, starter);
  // Undefined for the starter allowance as long as that operator carries no instance; the second
  // step then shows the starter panel instead of a model list.
  const account = operator?.instance;
  // The saved selection counts only while its own account is open. With `few` saved and `many`
  // open this is undefined, so no model is checked and the third step disappears.
  const chosen = current?.instanceId === account?.instanceId ? current : undefined;
  const operatorInstance = account?.instanceId ?? starter.starterInstanceId;
  // Reports that the open operator is not yet in effect. The second condition keeps the hint away
  // if the engine has no instance for that operator, as can happen with the starter.
  const needsModelChoice =
    current?.instanceId !== operatorInstance &&
    instances.some(({ instanceId }) => instanceId === operatorInstance);

  const save = async (selection: ModelSelection, name: string) => {
    // A refused save ends here, so `onSaved` is called for accepted selections only.
    if (!(await choose(selection, name))) return;
    // Looks up the account of the selection rather than the open one, because the starter panel
    // reports selections that need not belong to `account`.
    const instance = instances.find(({ instanceId }) => instanceId === selection.instanceId);
    const hasLevels = instance && modelLevelChoice(instance, selection.model).kind !== 'none';
    // An unknown instance leaves `hasLevels` undefined, which is reported as false.
    onSaved?.(selection, hasLevels ?? false);
  };

  return (
    <div className="model-chooser" data-model-chooser="">
      <ChooserStep number={1} title={t('Оператор')}>
        {(labelledBy) => (
          <>
            {operator && (
              <RadioGroup
                name="operator"
                labelledBy={labelledBy}
                options={operators}
                value={operator.id}
                onChoose={(id) => {
                  // Nothing is saved at this point, because a selection also needs a model.
                  setPicked(id);
                  // Text typed for one account could otherwise hide the models of the next.
                  setFilter('');
                }}
              />
            )}
            {!operators.some(({ instance }) => instance) && (
              <p className="model-step__note">{t('Нет подключённых провайдеров')}</p>
            )}
          </>
        )}
      </ChooserStep>
      {operator && (
        <ChooserStep
          number={2}
          title={t('Модель')}
          missing={needsModelChoice && t('Пока ничего не изменилось. Выберите модель.')}
        >
          {(labelledBy) =>
            account ? (
              <ModelList
                labelledBy={labelledBy}
                instance={account}
                model={chosen?.model}
                filter={filter}
                onFilter={setFilter}
                saving={saving}
                onChoose={(model, name) => {
                  // Passes the variant on only within the same account. Another account may have
                  // a different variant with the same name.
                  const previous = chosen ?? { effort: current?.effort };
                  // Going from `few` with effort `high` to a model of `many` hands over just `{
                  // effort: 'high' }`. The promise is not awaited here, since the outcome reaches
                  // the view through `saving` and `error`.
                  void save(changeModel(account, model, previous), name);
                }}
              />
            ) : (
              <Screen
                name="StarterOperatorPanel"
                props={{
                  access: starter,
                  current,
                  busy: saving,
                  labelledBy,
                  onChoose: save,
                  onOpenLimits,
                }}
              />
            )
          }
        </ChooserStep>
      )}
      {account && chosen && (
        <ChooserStep
          number={3}
          title={t('Усилие')}
          about={modelSelectionLabelParts(instances, chosen).name}
        >
          {(labelledBy) =>
            modelLevelChoice(account, chosen.model).kind === 'none' ? (
              <p className="model-step__note">{t('У этой модели нет уровней усилия')}</p>
            ) : (
              <LevelChoice
                labelledBy={labelledBy}
                instance={account}
                current={chosen}
                saving={saving}
                onChoose={save}
              />
            )
          }
        </ChooserStep>
      )}
      <NoToolsNote instance={account} selection={chosen} />
      {error && <FormError>{error}</FormError>}
      {onConnect && (
        <Button data-connect-provider="" onClick={onConnect}>
          {t('Подключить провайдера')}
        </Button>
      )}
    </div>
  );
}
