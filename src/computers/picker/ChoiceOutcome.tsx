import { Check } from 'lucide-react';
import { FormError } from '../../shell/kit/FormError';
import { ConfirmAccess } from '../../shell/screens/ConfirmAccess';
import type { SurfaceChoice } from './useSurfaceChoice';

/** What came of the last choice, and the passkey that the next step may need. */
export function ChoiceOutcome({ choice }: { choice: SurfaceChoice }) {
  const { error, saved, digest, forgetDigest, onConfirmed } = choice;
  return (
    <>
      {error && <FormError key={error}>{error}</FormError>}
      {saved && (
        <p className="surface-saved" role="status">
          <Check aria-hidden="true" />
          {saved}
        </p>
      )}
      <ConfirmAccess digest={digest} onVerified={onConfirmed} onClose={forgetDigest} />
    </>
  );
}
