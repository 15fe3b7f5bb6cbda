import { useEffect, useRef, useState } from 'react';
import { Button } from './Button';
import { Spinner } from './Spinner';
import { useOpener } from './useOpener';
import './Field.css';

interface NameFormProps {
  id?: string;
  className: string;
  label: string;
  submit: string;
  name?: string;
  isSaving: boolean;
  accepts?: (name: string) => boolean;
  /** Answers whether the name was stored. */
  onSubmit: (name: string) => Promise<boolean>;
  onClose: () => void;
  marks?: { field: Record<`data-${string}`, string>; button: Record<`data-${string}`, string> };
}

/** Asks for a name in the place where it stands. It closes once the name is stored. */
export function NameForm({
  id,
  className,
  label,
  submit,
  name: oldName = '',
  isSaving,
  accepts = (wanted) => wanted.trim() !== '',
  onSubmit,
  onClose,
  marks,
}: NameFormProps) {
  const [name, setName] = useState(oldName);
  const form = useRef<HTMLFormElement>(null);
  const field = useRef<HTMLInputElement>(null);
  const canSave = accepts(name) && !isSaving;
  useOpener(form);
  // Later than a window around it, which takes the focus when it opens.
  useEffect(() => field.current?.focus(), []);
  return (
    <form
      ref={form}
      className={className}
      onSubmit={async (event) => {
        event.preventDefault();
        if (!canSave) return;
        if (await onSubmit(name.trim())) onClose();
        // The button was disabled while it saved, and had to let the focus go.
        else field.current?.focus();
      }}
      onKeyDown={(event) => {
        if (event.key !== 'Escape') return;
        // The window around it stays open.
        event.preventDefault();
        event.stopPropagation();
        onClose();
      }}
    >
      <input
        ref={field}
        id={id}
        className="text-input"
        autoComplete="off"
        maxLength={80}
        aria-label={label}
        placeholder={label}
        value={name}
        onFocus={(event) => event.target.select()}
        onChange={(event) => setName(event.target.value)}
        {...marks?.field}
      />
      <Button type="submit" size="sm" disabled={!canSave} {...marks?.button}>
        {isSaving && <Spinner />}
        {submit}
      </Button>
    </form>
  );
}
