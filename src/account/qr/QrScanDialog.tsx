import { useState } from 'react';
import { ConfirmComputer } from './ConfirmComputer';
import { ScanView } from './ScanView';

interface QrScanDialogProps {
  onClose: () => void;
  onPaired: () => void;
}

/**
 * Lets a signed-in phone sign in a computer, with the computer's code from the camera, a photo or
 * the keyboard.
 */
export function QrScanDialog({ onClose, onPaired }: QrScanDialogProps) {
  const [token, setToken] = useState<string | null>(null);
  // Kept here, so that the user can correct a rejected code.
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
