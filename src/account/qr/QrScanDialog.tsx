import { useState } from 'react';
import { ConfirmComputer } from './ConfirmComputer';
import { ScanView } from './ScanView';

interface QrScanDialogProps {
  onClose: () => void;
  /** The computer is in. */
  onPaired: () => void;
}

/** Lets a signed-in phone sign in the computer whose code it films, photographs or is told. */
export function QrScanDialog({ onClose, onPaired }: QrScanDialogProps) {
  const [token, setToken] = useState<string | null>(null);
  // Who comes back from a code that was refused corrects it.
  const [typed, setTyped] = useState('');
  return token === null ? (
    <ScanView typed={typed} onType={setTyped} onToken={setToken} onClose={onClose} />
  ) : (
    <ConfirmComputer
      token={token}
      onCancel={() => setToken(null)}
      onClose={onClose}
      onPaired={onPaired}
    />
  );
}
