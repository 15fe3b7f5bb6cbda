import { Screen } from './Screen';

interface ConfirmAccessProps {
  /**
   * Identifies the choice that the passkey confirms, so that the confirmation is not valid for
   * another one. Empty while there is nothing to confirm.
   */
  digest: string | null | undefined;
  onVerified: (token: string) => unknown;
  onClose: () => void;
}

/** Asks for the passkey that the engine requires before a bot may work without asking. */
export function ConfirmAccess({ digest, onVerified, onClose }: ConfirmAccessProps) {
  if (!digest) return null;
  const props = { action: 'access_all', actionDigest: digest, onVerified, onClose } as const;
  return <Screen name="PasskeyStepUpModal" as="window" onClose={onClose} props={props} />;
}
