import { ChosenMark } from './ChosenMark';
import { radioGroupArrowKeys } from './radioKeys';
import { Spinner } from './Spinner';
import { useSteadyFocus } from './useSteadyFocus';
import './RadioGroup.css';

type Marks = Record<`data-${string}`, string>;

interface RadioOption {
  id: string;
  label: string;
  note?: string;
  title?: string;
  marks?: Marks;
}

interface RadioGroupProps {
  /** What is chosen: each radio carries its id as the data attribute of this name. */
  name: string;
  /** The id of the heading over it. */
  labelledBy: string;
  options: RadioOption[];
  value: string | undefined;
  /** The choice that is on its way to the engine, as `<name>:<id>`; no other can be made. */
  saving?: string | null;
  onChoose: (id: string, saving: string) => void;
  /** One below the other, for long names. */
  isList?: boolean;
  disabled?: boolean;
  marks?: Marks;
}

/** One of several choices, each of which holds at once. */
export function RadioGroup({
  name,
  labelledBy,
  options,
  value,
  saving = null,
  onChoose,
  isList = false,
  disabled = false,
  marks,
}: RadioGroupProps) {
  const group = useSteadyFocus<HTMLDivElement>(saving !== null, 'button');
  const stop = options.some(({ id }) => id === value) ? value : options[0]?.id;
  return (
    <div
      ref={group}
      className={isList ? 'choices choices--list' : 'choices'}
      role="radiogroup"
      aria-labelledby={labelledBy}
      tabIndex={-1}
      onKeyDown={radioGroupArrowKeys}
      {...marks}
    >
      {options.map(({ id, label, note, title, marks: own }) => {
        const isChosen = id === value;
        return (
          // biome-ignore lint/a11y/useSemanticElements: an arrow key on a real radio would choose, and so save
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
            {saving === `${name}:${id}` ? <Spinner /> : isList && <ChosenMark isOn={isChosen} />}
          </button>
        );
      })}
    </div>
  );
}
