/*
 * Draws text inputs, checkboxes and selects as controlled fields. Each one reads its value from
 * the shared widget values under the name from `fieldName` and writes every change back there, so
 * it has no state of its own. The fallback name depends on the kind of field, so two inputs with
 * neither a name nor a reference share one value.
 */
import { useI18n } from '../../../i18n/I18nProvider';
import { SelectField } from '../../../shell/kit/SelectField';
import { TextArea } from '../../../shell/kit/TextArea';
import { TextField } from '../../../shell/kit/TextField';
import { useWidgetForm } from './WidgetForm';
import type { WidgetPartProps } from './WidgetNodeView';
import {
  fieldName,
  firstText,
  scalarText,
  widgetChoiceOptions,
  widgetTextProp,
} from './widgetProps';

export function WidgetInput({ node }: WidgetPartProps) {
  const { values, isDisabled, setValue, setSecret } = useWidgetForm();
  const name = fieldName(node, 'value');
  // Other input types, such as `email`, are shown as `text`.
  const type = ['number', 'password'].find((one) => one === node.props.inputType) ?? 'text';
  // Passwords take the path that keeps no draft. This depends on `inputType` alone, so it also
  // applies to a textarea.
  const change = type === 'password' ? setSecret : setValue;
  const field = {
    label: firstText(node, 'label', 'placeholder') || name,
    placeholder: widgetTextProp(node, 'placeholder'),
    value: scalarText(values[name]),
    disabled: isDisabled,
    onChange: (event: { target: { value: string } }) => change(name, event.target.value),
  };
  if (node.type.toLowerCase() === 'textarea') return <TextArea {...field} />;
  return <TextField {...field} type={type} />;
}

export function WidgetCheckbox({ node }: WidgetPartProps) {
  const { values, isDisabled, setValue } = useWidgetForm();
  const name = fieldName(node, 'checked');
  // Only the boolean `true` ticks the box; a stored `'true'` or 1 leaves it unticked.
  return (
    <label className="widget-checkbox">
      <input
        type="checkbox"
        checked={values[name] === true}
        disabled={isDisabled}
        onChange={(event) => setValue(name, event.target.checked)}
      />
      {widgetTextProp(node, 'label') || name}
    </label>
  );
}

export function WidgetSelect({ node }: WidgetPartProps) {
  const { t } = useI18n();
  const { values, isDisabled, setValue } = useWidgetForm();
  // With nothing stored the value is `''`, which matches the first entry, the prompt. Choosing the
  // prompt again stores `''`.
  const name = fieldName(node, 'select');
  return (
    <SelectField
      label={widgetTextProp(node, 'label') || name}
      value={scalarText(values[name])}
      disabled={isDisabled}
      options={[
        ['', t('Выберите…')],
        ...widgetChoiceOptions(node, 1000).map(({ value, label }) => [value, label] as const),
      ]}
      onChange={(value) => setValue(name, value)}
    />
  );
}
