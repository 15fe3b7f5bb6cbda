/*
 * Offers the levels of the current model as a radio group, with a default entry in front.
 * `modelLevelChoice` decides whether the levels are variants or efforts, and that kind also names
 * the field of the selection which holds the value. A choice is turned into a complete new
 * selection by `changeLevel` and handed to the parent, which does the saving.
 */
import type { ProviderInstance } from '../../engine/records/providerTypes';
import type { ModelSelection } from '../../engine/records/types';
import { useI18n } from '../../i18n/I18nProvider';
import { RadioGroup } from '../../shell/kit/RadioGroup';
import { modelLevelChoice } from '../instances';
import { effortLabel } from '../selection';
import { changeLevel, DEFAULT_LEVEL } from './changeSelection';

/**
 * `saving` comes from the parent and is passed on to the radio group. The second argument of
 * `onChoose` is the key that the group supplies with the chosen id.
 */
interface LevelChoiceProps {
  labelledBy: string;
  instance: ProviderInstance;
  current: ModelSelection;
  saving: string | null;
  onChoose: (selection: ModelSelection, saving: string) => void;
}

/** Selects the effort or the variant of a model. Renders nothing if the model has neither. */
export function LevelChoice({ labelledBy, instance, current, saving, onChoose }: LevelChoiceProps) {
  const { t } = useI18n();
  const choice = modelLevelChoice(instance, current.model);
  if (choice.kind === 'none') return null;
  // Efforts are bare ids and get their label here, whereas variants are used as they come.
  const levels =
    choice.kind === 'variant'
      ? choice.variants
      : choice.efforts.map((id) => ({ id, label: effortLabel(id) }));
  // `choice.kind` serves as the property name: for kind `effort` and a selection with `effort:
  // 'high'` the value is `high`. A selection without that property shows the default entry, and
  // choosing the value already shown does nothing.
  const value = current[choice.kind] ?? DEFAULT_LEVEL;
  return (
    <RadioGroup
      name={choice.kind}
      labelledBy={labelledBy}
      dataAttributes={{ 'data-level-kind': choice.kind }}
      options={[{ id: DEFAULT_LEVEL, label: t('По умолчанию') }, ...levels]}
      value={value}
      saving={saving}
      onChoose={(id, key) => id !== value && onChoose(changeLevel(instance, current, id), key)}
    />
  );
}
