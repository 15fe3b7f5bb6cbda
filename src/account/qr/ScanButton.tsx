/*
 * Renders a button that keeps the scanner dialog mounted while isScanning is set. Closing the
 * dialog and completing a pairing both end in the same stop function, so each scan starts with a
 * fresh dialog.
 */
import { type ComponentProps, useState } from 'react';
import { Button } from '../../shell/kit/Button';
import { Screen } from '../../shell/screens/Screen';

/** Opens the scanner with which this phone signs in another computer. */
export function ScanButton(props: Omit<ComponentProps<typeof Button>, 'onClick'>) {
  const [isScanning, setIsScanning] = useState(false);
  const stop = () => setIsScanning(false);
  return (
    <>
      <Button {...props} onClick={() => setIsScanning(true)} />
      {isScanning && (
        <Screen
          name="QrScanDialog"
          as="window"
          onClose={stop}
          props={{ onClose: stop, onPaired: stop }}
        />
      )}
    </>
  );
}
