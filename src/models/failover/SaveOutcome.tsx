/*
 * Shows the error of a save, its success message, or nothing; the two checks are independent, so
 * the caller decides whether both can appear.
 */
import { Check } from 'lucide-react';
import { FormError } from '../../shell/kit/FormError';
import './SaveOutcome.css';

interface SaveOutcomeProps {
  error: string | null;
  /** The success message, or null. */
  saved: string | null;
}

export function SaveOutcome({ error, saved }: SaveOutcomeProps) {
  return (
    <>
      {error && <FormError>{error}</FormError>}
      {saved && (
        <p className="save-success" role="status">
          <Check aria-hidden="true" />
          {saved}
        </p>
      )}
    </>
  );
}
