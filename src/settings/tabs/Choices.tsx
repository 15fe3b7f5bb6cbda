import type { ReactNode } from 'react';

interface ChoicesProps<Id extends string> {
  /** The label of the group for screen readers. */
  label: string;
  className: string;
  options: readonly { id: Id; content: ReactNode }[];
  value: Id;
  onChoose: (id: Id) => void;
  /** The data attribute that contains the id of each option. */
  dataAttribute?: `data-${string}`;
}

/** A group of buttons that selects one of several options. */
export function Choices<Id extends string>({
  label,
  className,
  options,
  value,
  onChoose,
  dataAttribute,
}: ChoicesProps<Id>) {
  return (
    // biome-ignore lint/a11y/useSemanticElements: a `fieldset` is for form fields, and this group has only buttons
    <div className={className} role="group" aria-label={label}>
      {options.map(({ id, content }) => (
        <button
          key={id}
          type="button"
          className={id === value ? 'is-active' : undefined}
          aria-pressed={id === value}
          onClick={() => onChoose(id)}
          {...(dataAttribute && { [dataAttribute]: id })}
        >
          {content}
        </button>
      ))}
    </div>
  );
}
