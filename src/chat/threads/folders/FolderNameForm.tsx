import { useRef, useState } from 'react';
import { isFolderName } from '../../../engine/endpoints/folders';
import { Button } from '../../../shell/kit/Button';
import { Spinner } from '../../../shell/kit/Spinner';
import { useOpener } from './useOpener';
import '../../../shell/kit/Field.css';

interface FolderNameFormProps {
  id: string;
  label: string;
  submit: string;
  name?: string;
  isSaving: boolean;
  /** Answers whether the name was stored. */
  onSubmit: (name: string) => Promise<boolean>;
  onClose: () => void;
  marks?: { field: Record<`data-${string}`, string>; button: Record<`data-${string}`, string> };
}

/** Asks for the name of a folder. It closes once the name is stored. */
export function FolderNameForm({
  id,
  label,
  submit,
  name: oldName = '',
  isSaving,
  onSubmit,
  onClose,
  marks,
}: FolderNameFormProps) {
  const [name, setName] = useState(oldName);
  const form = useRef<HTMLFormElement>(null);
  const field = useRef<HTMLInputElement>(null);
  const canSave = isFolderName(name) && !isSaving;
  useOpener(form);
  return (
    <form
      ref={form}
      className="folders590__form"
      onSubmit={async (event) => {
        event.preventDefault();
        if (!canSave) return;
        if (await onSubmit(name)) onClose();
        // The button was disabled while it saved, and had to let the focus go.
        else field.current?.focus();
      }}
      onKeyDown={(event) => {
        if (event.key !== 'Escape') return;
        event.stopPropagation();
        onClose();
      }}
    >
      <input
        ref={field}
        id={id}
        className="text-input"
        // biome-ignore lint/a11y/noAutofocus: the user has just asked for this field
        autoFocus
        autoComplete="off"
        maxLength={80}
        aria-label={label}
        placeholder={label}
        value={name}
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
