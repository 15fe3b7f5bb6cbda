import type { ReactNode } from 'react';

interface ChoicesProps<Id extends string> {
  /** Its name for screen readers. */
  label: string;
  className: string;
  options: readonly { id: Id; content: ReactNode }[];
  value: Id;
  onChoose: (id: Id) => void;
  /** The attribute that names the option of each button. */
  mark?: `data-${string}`;
}

/** Buttons of which one is pressed. */
export function Choices<Id extends string>({
  label,
  className,
  options,
  value,
  onChoose,
  mark,
}: ChoicesProps<Id>) {
  return (
    // biome-ignore lint/a11y/useSemanticElements: a fieldset would bring a legend and its own box
    <div className={className} role="group" aria-label={label}>
      {options.map(({ id, content }) => (
        <button
          key={id}
          type="button"
          className={id === value ? 'is-active' : undefined}
          aria-pressed={id === value}
          onClick={() => onChoose(id)}
          {...(mark && { [mark]: id })}
        >
          {content}
        </button>
      ))}
    </div>
  );
}
