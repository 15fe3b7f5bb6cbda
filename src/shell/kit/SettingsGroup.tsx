/*
 * Wraps rows in a section that takes its accessible name from its heading.
 */
import { type ReactNode, useId } from 'react';
import './SettingsGroup.css';

interface SettingsGroupProps {
  title?: string;
  testId?: string;
  dataAttributes?: Record<`data-${string}`, string>;
  children: ReactNode;
}

/** A card of `SettingsRow`s with an optional heading. */
export function SettingsGroup({ title, testId, dataAttributes, children }: SettingsGroupProps) {
  // Links the section to its heading. A hook must run on every render, so the id exists even
  // without a title. `aria-labelledby` is left out then, as it would point at nothing.
  const id = useId();
  return (
    <section
      className="r18-group"
      data-r18-group={testId}
      aria-labelledby={title ? id : undefined}
      {...dataAttributes}
    >
      {title && (
        <h3 id={id} className="r18-group__title">
          {title}
        </h3>
      )}
      <div className="rows r18-group__card">{children}</div>
    </section>
  );
}
