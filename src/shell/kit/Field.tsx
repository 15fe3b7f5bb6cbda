import { type ReactNode, useId } from 'react';
import './Field.css';

export interface FieldTexts {
  label: ReactNode;
  hint?: ReactNode;
  /**
   * The error text. `true` only marks the control as invalid, for errors that are shown
   * elsewhere.
   */
  error?: ReactNode;
}

interface FieldProps extends FieldTexts {
  id?: string;
  /** Renders the control with the attributes that connect it to its texts. */
  children: (control: {
    id: string;
    'aria-describedby': string | undefined;
    'aria-invalid': boolean | undefined;
  }) => ReactNode;
}

/** A control with its label above and a hint or an error below. */
export function Field({ id, label, hint, error, children }: FieldProps) {
  const ownId = useId();
  const controlId = id ?? ownId;
  const noteId = `${controlId}-note`;
  const note = error && error !== true;
  return (
    <div className="field">
      <label className="field__label" htmlFor={controlId}>
        {label}
      </label>
      {children({
        id: controlId,
        'aria-describedby': note || hint ? noteId : undefined,
        'aria-invalid': error ? true : undefined,
      })}
      {note ? (
        <p id={noteId} className="field__error" role="alert">
          {error}
        </p>
      ) : (
        hint && (
          <p id={noteId} className="field__hint">
            {hint}
          </p>
        )
      )}
    </div>
  );
}
