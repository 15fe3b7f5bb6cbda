import { useMemo } from 'react';
import type { ProviderInstance } from '../../engine/records/providerTypes';
import type { ModelSelection } from '../../engine/records/types';
import { useI18n } from '../../i18n/I18nProvider';
import { SelectBox } from '../../shell/kit/SelectBox';
import { selectionKey } from '../selection';
import { groupModelOptions, listModelChoices, type ModelChoice } from './modelChoices';
import './ModelSelect.css';

interface ModelSelectProps {
  id: string;
  label: string;
  value: ModelSelection | null;
  instances: ProviderInstance[];
  /** The label of the empty option. */
  none: string;
  onChange: (selection: ModelSelection | null) => void;
  accent?: boolean;
  /** Lists the models without groups, in the order of the accounts. */
  isFlat?: boolean;
}

const renderOption = ({ key, label }: ModelChoice) => (
  <option key={key} value={key}>
    {label}
  </option>
);

/**
 * Selects one model of all accounts. A saved model that is no longer available stays until the
 * user replaces it.
 */
export function ModelSelect({
  id,
  label,
  value,
  instances,
  none,
  onChange,
  accent = false,
  isFlat = false,
}: ModelSelectProps) {
  const { t } = useI18n();
  // biome-ignore lint/correctness/useExhaustiveDependencies: the names depend on the language
  const choices = useMemo(() => listModelChoices(instances), [instances, t]);
  const key = value ? selectionKey(value) : '';
  const isMissing = value !== null && !choices.some((choice) => choice.key === key);
  const account = instances.find(({ instanceId }) => instanceId === value?.instanceId);
  const savedName = value ? `${account?.displayName ?? value.instanceId} · ${value.model}` : '';
  const noteId = `${id}-saved`;
  const change = (next: string) => {
    // Keeps the saved selection if the model is the same, because it also contains the effort or
    // variant.
    if (value && next === key) onChange(value);
    else onChange(choices.find((choice) => choice.key === next)?.selection ?? null);
  };
  const className = [
    'mv4-select',
    accent && 'mv4-select--main',
    isMissing && 'is-disconnected-825',
  ];
  return (
    <div className={className.filter(Boolean).join(' ')} data-mv4-select={id}>
      <label className="mv4-select__label" htmlFor={id}>
        {label}
      </label>
      <SelectBox
        id={id}
        value={isMissing ? '' : key}
        aria-describedby={isMissing ? noteId : undefined}
        onChange={(event) => change(event.target.value)}
      >
        <option value="">{none}</option>
        {isFlat
          ? choices.map(renderOption)
          : groupModelOptions(instances).map(({ family, label, options }) => (
              <optgroup key={family} label={label}>
                {options.map(renderOption)}
              </optgroup>
            ))}
      </SelectBox>
      {isMissing && (
        <small id={noteId} className="mv4-select__saved">
          {t('Сохранено: {value0} — не подключено. Выберите замену.', { value0: savedName })}
        </small>
      )}
    </div>
  );
}
