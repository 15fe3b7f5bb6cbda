/*
 * Toggles a block of content that is mounted only while open, so collapsing it discards any state
 * inside. For the same reason aria-controls is set only while the element with that id exists.
 */
import { ChevronRight } from 'lucide-react';
import { type ReactNode, useId, useState } from 'react';

/** A button that expands its content. */
export function Disclosure({ label, children }: { label: string; children: ReactNode }) {
  const id = useId();
  const [isOpen, setOpen] = useState(false);
  return (
    <div className="provider-disclosure">
      <button
        type="button"
        aria-expanded={isOpen}
        aria-controls={isOpen ? id : undefined}
        onClick={() => setOpen(!isOpen)}
      >
        <ChevronRight aria-hidden="true" />
        {label}
      </button>
      {isOpen && <div id={id}>{children}</div>}
    </div>
  );
}
