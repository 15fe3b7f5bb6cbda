import { Screen } from './Screen';

interface ConfirmAccessProps {
  /** Ties the yes to exactly one choice; none while nothing is to be confirmed. */
  digest: string | null | undefined;
  onVerified: (token: string) => unknown;
  onClose: () => void;
}

/** Asks for the passkey without which the engine lets no bot work without asking. */
export function ConfirmAccess({ digest, onVerified, onClose }: ConfirmAccessProps) {
  if (!digest) return null;
  const props = { action: 'access_all', actionDigest: digest, onVerified, onClose } as const;
  return <Screen name="PasskeyStepUpModal" as="window" onClose={onClose} props={props} />;
}
