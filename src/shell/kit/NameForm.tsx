import { useEffect, useRef, useState } from 'react';
import { Button } from './Button';
import { Spinner } from './Spinner';
import { useReturnFocus } from './useReturnFocus';
import './Field.css';

interface NameFormProps {
  id?: string;
  className: string;
  label: string;
  submit: string;
  name?: string;
  isSaving: boolean;
  accepts?: (name: string) => boolean;
  /** Resolves to whether the name was saved. */
  onSubmit: (name: string) => Promise<boolean>;
  onClose: () => void;
  dataAttributes?: {
    field: Record<`data-${string}`, string>;
    button: Record<`data-${string}`, string>;
  };
}

/**
 * A small form for a name, which replaces the name on the page. It closes once the name is saved.
 */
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
  dataAttributes,
}: NameFormProps) {
  const [typedName, setName] = useState<string | null>(null);
  const name = typedName ?? oldName;
  const form = useRef<HTMLFormElement>(null);
  const field = useRef<HTMLInputElement>(null);
  const canSave = accepts(name) && !isSaving;
  useReturnFocus(form);
  // The field takes the focus in an effect, because a dialog around the form takes it first when
  // it opens.
  useEffect(() => field.current?.focus(), []);
  return (
    <form
      ref={form}
      className={className}
      onSubmit={async (event) => {
        event.preventDefault();
        if (!canSave) return;
        if (await onSubmit(name.trim())) onClose();
        // The button was disabled while the form was saving and has lost the focus.
        else field.current?.focus();
      }}
      onKeyDown={(event) => {
        if (event.key !== 'Escape') return;
        // The key only closes this form, not a dialog around it.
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
        {...dataAttributes?.field}
      />
      <Button type="submit" size="sm" disabled={!canSave} {...dataAttributes?.button}>
        {isSaving && <Spinner />}
        {submit}
      </Button>
    </form>
  );
}
