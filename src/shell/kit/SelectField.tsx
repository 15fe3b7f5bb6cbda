/*
 * Joins a labelled field with a drop-down list and hands the parent the chosen id.
 */
import { Field, type FieldTexts } from './Field';
import { SelectBox } from './SelectBox';

interface SelectFieldProps<Id extends string> extends FieldTexts {
  value: Id;
  options: readonly (readonly [id: Id, label: string])[];
  disabled?: boolean;
  onChange: (id: Id) => void;
  [mark: `data-${string}`]: string | undefined;
}

export function SelectField<Id extends string>({
  label,
  hint,
  error,
  options,
  onChange,
  ...rest
}: SelectFieldProps<Id>) {
  return (
    <Field label={label} hint={hint} error={error}>
      {(control) => (
        <SelectBox
          {...rest}
          {...control}
          onChange={({ target }) => {
            // The DOM value is a plain string, so the id is taken from `options` by position,
            // which keeps its type. This needs one `<option>` per entry in the same order. If
            // nothing is selected, the index is -1 and no change is reported.
            const chosen = options[target.selectedIndex];
            if (chosen) onChange(chosen[0]);
          }}
        >
          {options.map(([id, text]) => (
            <option key={id} value={id}>
              {text}
            </option>
          ))}
        </SelectBox>
      )}
    </Field>
  );
}
