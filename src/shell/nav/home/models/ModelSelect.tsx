/*
 * Renders a labelled native select over grouped models and translates between its string values
 * and model selections. The parent owns the value: a pick is looked up by key among the choices
 * and handed back as a selection, or as `null` for the empty entry.
 */
import { ChevronDown } from 'lucide-react';
import type { ModelSelection } from '../../../../engine/records/types';
import { useI18n } from '../../../../i18n/I18nProvider';
import { selectionKey } from '../../../../models/selection';
import type { ModelChoiceGroup } from './modelChoices';

interface ModelSelectProps {
  id: string;
  label: string;
  value: ModelSelection | null;
  groups: ModelChoiceGroup[];
  /**
   * Changes only the wording of the empty entry. That entry can be picked in both cases, so
   * `onChange` must handle `null`.
   */
  allowNone: boolean;
  onChange: (selection: ModelSelection | null) => void;
  accent?: boolean;
}

export function ModelSelect({
  id,
  label,
  value,
  groups,
  allowNone,
  onChange,
  accent = false,
}: ModelSelectProps) {
  const { t } = useI18n();
  // Flattened so that one lookup by key serves both the current value and a new pick, whatever the
  // group.
  const choices = groups.flatMap((group) => group.options);
  const find = (key: string | null) => choices.find((choice) => choice.key === key);
  // A value that is in none of the groups, such as a model of a removed account, shows the empty
  // entry. `onChange` is not called for it, so the parent keeps the value until the user picks
  // another.
  const chosen = find(value && selectionKey(value));
  return (
    <label
      className={accent ? 'mv4-select mv4-select--main' : 'mv4-select'}
      htmlFor={id}
      data-mv4-select={id}
    >
      <span className="mv4-select__label">{label}</span>
      <span className="mv4-select__box">
        <select
          id={id}
          value={chosen?.key ?? ''}
          onChange={(event) => onChange(find(event.target.value)?.selection ?? null)}
        >
          <option value="">{allowNone ? t('mv4.none') : t('mv4.not_selected')}</option>
          {groups.map((group) => (
            <optgroup key={group.family} label={group.label}>
              {group.options.map((choice) => (
                <option key={choice.key} value={choice.key}>
                  {choice.label}
                </option>
              ))}
            </optgroup>
          ))}
        </select>
        <ChevronDown aria-hidden="true" />
      </span>
    </label>
  );
}
