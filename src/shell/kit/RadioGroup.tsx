import { radioGroupArrowKeys } from './radioKeys';
import { SelectedCheck } from './SelectedCheck';
import { Spinner } from './Spinner';
import { useListFocus } from './useListFocus';
import './RadioGroup.css';

type DataAttributes = Record<`data-${string}`, string>;

interface RadioOption {
  id: string;
  label: string;
  note?: string;
  title?: string;
  dataAttributes?: DataAttributes;
}

interface RadioGroupProps {
  /** The name of the setting. Each radio button has its id in the attribute `data-<name>`. */
  name: string;
  /** The id of the heading that names the group. */
  labelledBy: string;
  options: RadioOption[];
  value: string | undefined;
  /** The option that is being saved, as `<name>:<id>`. All options are disabled meanwhile. */
  saving?: string | null;
  onChoose: (id: string, saving: string) => void;
  /** Shows one option below the other, for long labels. */
  isList?: boolean;
  disabled?: boolean;
  dataAttributes?: DataAttributes;
}

/** A group of options, each of which takes effect as soon as it is chosen. */
export function RadioGroup({
  name,
  labelledBy,
  options,
  value,
  saving = null,
  onChoose,
  isList = false,
  disabled = false,
  dataAttributes,
}: RadioGroupProps) {
  const group = useListFocus<HTMLDivElement>(saving !== null, 'button');
  const stop = options.some(({ id }) => id === value) ? value : options[0]?.id;
  return (
    <div
      ref={group}
      className={isList ? 'choices choices--list' : 'choices'}
      role="radiogroup"
      aria-labelledby={labelledBy}
      tabIndex={-1}
      onKeyDown={radioGroupArrowKeys}
      {...dataAttributes}
    >
      {options.map(({ id, label, note, title, dataAttributes: own }) => {
        const isChosen = id === value;
        return (
          // biome-ignore lint/a11y/useSemanticElements: arrow keys select native radio buttons, and each selection is saved at once
          <button
            key={id}
            type="button"
            role="radio"
            className={isChosen ? 'choice is-selected' : 'choice'}
            aria-checked={isChosen}
            tabIndex={id === stop ? 0 : -1}
            title={title}
            disabled={disabled || saving !== null}
            onClick={() => onChoose(id, `${name}:${id}`)}
            {...{ [`data-${name}`]: id }}
            {...own}
          >
            <span className="choice__words">
              {label}
              {note && <small>{note}</small>}
            </span>
            {saving === `${name}:${id}` ? <Spinner /> : isList && <SelectedCheck isOn={isChosen} />}
          </button>
        );
      })}
    </div>
  );
}
