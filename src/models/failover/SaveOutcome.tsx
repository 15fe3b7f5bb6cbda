import { Check } from 'lucide-react';
import { FormError } from '../../shell/kit/FormError';
import './SaveOutcome.css';

interface SaveOutcomeProps {
  error: string | null;
  /** Says that it is saved; null while it is not. */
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
