import type { ProviderInstance } from '../../engine/records/providerTypes';
import type { ModelSelection } from '../../engine/records/types';
import { useI18n } from '../../i18n/I18nProvider';
import { RadioGroup } from '../../shell/kit/RadioGroup';
import { modelLevelChoice } from '../instances';
import { effortLabel } from '../selection';
import { DEFAULT_LEVEL, moveToLevel } from './rules';

interface LevelChoiceProps {
  labelledBy: string;
  instance: ProviderInstance;
  current: ModelSelection;
  saving: string | null;
  onChoose: (selection: ModelSelection, saving: string) => void;
}

/** How hard the model thinks, or which of its variants answers; nothing where there is no choice. */
export function LevelChoice({ labelledBy, instance, current, saving, onChoose }: LevelChoiceProps) {
  const { t } = useI18n();
  const choice = modelLevelChoice(instance, current.model);
  if (choice.kind === 'none') return null;
  const levels =
    choice.kind === 'variant'
      ? choice.variants
      : choice.efforts.map((id) => ({ id, label: effortLabel(id) }));
  const value = current[choice.kind] ?? DEFAULT_LEVEL;
  return (
    <RadioGroup
      name={choice.kind}
      labelledBy={labelledBy}
      dataAttributes={{ 'data-level-kind': choice.kind }}
      options={[{ id: DEFAULT_LEVEL, label: t('По умолчанию') }, ...levels]}
      value={value}
      saving={saving}
      onChoose={(id, key) => id !== value && onChoose(moveToLevel(instance, current, id), key)}
    />
  );
}
