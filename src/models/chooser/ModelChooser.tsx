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
import { LevelChoice } from './LevelChoice';
import { ModelList } from './ModelList';
import { NoToolsNote } from './NoToolsNote';
import { findOperator, listOperators } from './operators';
import { moveToModel } from './rules';
import { SponsoredModelChooser } from './SponsoredModelChooser';
import { Step } from './Step';
import { useModelSaving } from './useModelSaving';
import './ModelChooser.css';

interface ModelChooserProps {
  bot: Bot;
  threadId: string;
  current: ModelSelection | undefined;
  onConnect?: () => void;
  /** Hears of each choice that was saved, and whether its model has levels to choose from. */
  onSaved?: (selection: ModelSelection, hasLevels: boolean) => void;
  saveModel?: (selection: ModelSelection) => Promise<boolean>;
  onOpenLimits?: () => void;
}

/** Whose model answers in a thread, which one, and how hard it thinks. Each choice holds at once. */
export function ModelChooser(props: ModelChooserProps) {
  const { engine } = useWorkspace();
  const instances = useStore(engine, (state) => state.instances);
  const shared = useSharedBotFor(props.bot, instances, props.current?.instanceId);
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
  const [picked, setPicked] = useState<string | null>(null);
  const [filter, setFilter] = useState('');
  const { saving, error, choose } = useModelSaving(
    saveModel ?? ((selection) => engine.saveModel(bot.id, threadId, selection)),
  );
  const starter = useStarterAccess();
  const operators = listOperators(instances, starter);
  const operator = findOperator(operators, picked, current?.instanceId, starter);
  const account = operator?.instance;
  const chosen = current?.instanceId === account?.instanceId ? current : undefined;
  const operatorInstance = account?.instanceId ?? starter.starterInstanceId;
  const isHalfChosen =
    current?.instanceId !== operatorInstance &&
    instances.some(({ instanceId }) => instanceId === operatorInstance);

  const save = async (selection: ModelSelection, name: string) => {
    if (!(await choose(selection, name))) return;
    const instance = instances.find(({ instanceId }) => instanceId === selection.instanceId);
    const hasLevels = instance && modelLevelChoice(instance, selection.model).kind !== 'none';
    onSaved?.(selection, hasLevels ?? false);
  };

  return (
    <div className="model-chooser" data-model-chooser="">
      <Step number={1} title={t('Оператор')}>
        {(labelledBy) => (
          <>
            {operator && (
              <RadioGroup
                name="operator"
                labelledBy={labelledBy}
                options={operators}
                value={operator.id}
                onChoose={(id) => {
                  setPicked(id);
                  setFilter('');
                }}
              />
            )}
            {!operators.some(({ instance }) => instance) && (
              <p className="model-step__note">{t('Нет подключённых провайдеров')}</p>
            )}
          </>
        )}
      </Step>
      {operator && (
        <Step
          number={2}
          title={t('Модель')}
          missing={isHalfChosen && t('Пока ничего не изменилось. Выберите модель.')}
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
                  // A variant belongs to its account, whatever its name.
                  const old = chosen ?? { effort: current?.effort };
                  void save(moveToModel(account, model, old), name);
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
        </Step>
      )}
      {account && chosen && (
        <Step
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
        </Step>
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
