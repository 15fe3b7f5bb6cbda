/*
 * Shows the error or success message of the last surface choice and passes its digest to the
 * access confirmation, whose outcome goes back to the choice.
 */
import { Check } from 'lucide-react';
import { FormError } from '../../shell/kit/FormError';
import { ConfirmAccess } from '../../shell/screens/ConfirmAccess';
import type { SurfaceChoice } from './useSurfaceChoice';

/** The result of the last choice, and the passkey confirmation that it may require. */
export function SurfaceChoiceResult({ choice }: { choice: SurfaceChoice }) {
  // The error text is also the key of its element, so a different message mounts a fresh one.
  const { error, saved, digest, clearDigest, onConfirmed } = choice;
  return (
    <>
      {error && <FormError key={error}>{error}</FormError>}
      {saved && (
        <p className="surface-saved" role="status">
          <Check aria-hidden="true" />
          {saved}
        </p>
      )}
      <ConfirmAccess digest={digest} onVerified={onConfirmed} onClose={clearDigest} />
    </>
  );
}
