/*
 * Draws a list of options as toggle buttons and keeps the selection in the values shared by the
 * whole widget, not in local state. A press goes through `toggle` to `setValue`, and the next
 * render derives `selected` from the stored value again. A custom answer is stored beside the
 * selection, in an entry of its own. If the node has an action reference, a confirm button below
 * the options runs the node's action.
 */
import { useI18n } from '../../../i18n/I18nProvider';
import { SelectedCheck } from '../../../shell/kit/SelectedCheck';
import { TextField } from '../../../shell/kit/TextField';
import { CardButton, CardError } from '../CardFrame';
import { useNodeAction, useWidgetForm } from './WidgetForm';
import type { WidgetPartProps } from './WidgetNodeView';
import {
  type ChoiceOption,
  fieldName,
  firstText,
  getActionRef,
  scalarText,
  widgetChoiceOptions,
  widgetTextProp,
} from './widgetProps';

/** The option for a custom answer. */
const OTHER = '__other__';

export function WidgetChoiceList({ node }: WidgetPartProps) {
  const { t } = useI18n();
  const { values, isDisabled, setValue } = useWidgetForm();
  const name = fieldName(node, 'choice');
  const stored = values[name];
  const isMultiple = node.props.multiple === true;
  // Brings both modes to one list of strings, because option values are strings too. In single
  // mode a stored 5 becomes `['5']` and a missing or empty value becomes `[]`. In multiple mode
  // anything but an array counts as no selection.
  const selected = isMultiple
    ? (Array.isArray(stored) ? stored : []).map(String)
    : [scalarText(stored)].filter(Boolean);

  const options = widgetChoiceOptions(node);
  // Added after the node's own options have been read, so it stands last and does not count
  // towards their limit.
  if (node.props.allowOther === true) options.push({ value: OTHER, label: t('Другое') });
  // In single mode a second press stores the same value again, so it does not clear the selection.
  // In multiple mode it removes the value, and new values are appended, so the stored order is the
  // order of the presses.
  const toggle = (value: string) => {
    if (!isMultiple) setValue(name, value);
    else if (selected.includes(value))
      setValue(
        name,
        selected.filter((one) => one !== value),
      );
    else setValue(name, [...selected, value]);
  };

  // For a field named `size` the text is stored as `sizeOther`. `toggle` does not touch this
  // entry, so the text is still there if the reader deselects the option and selects it again.
  const ownAnswer = scalarText(values[`${name}Other`]);
  return (
    <fieldset
      className="widget-choices"
      aria-label={widgetTextProp(node, 'label') || t('Варианты')}
      disabled={isDisabled}
    >
      <legend>{firstText(node, 'label', 'title') || t('Выберите вариант')}</legend>
      {options.map((option) => (
        <OptionButton
          key={option.value}
          option={option}
          isOn={selected.includes(option.value)}
          onToggle={toggle}
        />
      ))}
      {selected.includes(OTHER) && (
        <TextField
          label={t('Другое')}
          placeholder={t('Введите свой вариант')}
          maxLength={1000}
          value={ownAnswer}
          onChange={(event) => setValue(`${name}Other`, event.target.value)}
        />
      )}
      {getActionRef(node) && (
        <ConfirmChoice
          node={node}
          isEmpty={selected.length === 0}
          isOtherEmpty={selected.includes(OTHER) && !ownAnswer.trim()}
        />
      )}
    </fieldset>
  );
}

interface OptionButtonProps {
  option: ChoiceOption;
  isOn: boolean;
  onToggle: (value: string) => void;
}

function OptionButton({ option, isOn, onToggle }: OptionButtonProps) {
  const { value, label, description, disabled } = option;
  return (
    <button
      type="button"
      className="widget-choice"
      aria-pressed={isOn}
      disabled={disabled}
      onClick={() => onToggle(value)}
    >
      <span>
        {label}
        {description && <small>{description}</small>}
      </span>
      <SelectedCheck isOn={isOn} />
    </button>
  );
}

interface ConfirmChoiceProps extends WidgetPartProps {
  isEmpty: boolean;
  /**
   * The custom option is selected, but its text is empty or only spaces. This blocks confirming
   * even if other options are selected as well.
   */
  isOtherEmpty: boolean;
}

/**
 * `press` is wrapped in an arrow function, so that the click event is not passed on as the
 * control; without an argument the node's own action runs.
 */
function ConfirmChoice({ node, isEmpty, isOtherEmpty }: ConfirmChoiceProps) {
  const { t } = useI18n();
  const { error, pressed, press } = useNodeAction(node);
  return (
    <>
      <CardButton
        variant="primary"
        className="widget-button"
        title={isEmpty ? t('Сначала выберите вариант.') : undefined}
        disabled={isEmpty || isOtherEmpty}
        isPressed={pressed !== null}
        onClick={() => press()}
      >
        {t('Подтвердить выбор')}
      </CardButton>
      <CardError>{error}</CardError>
    </>
  );
}
