import { useEffect } from 'react';
import { useMobileKeyboard } from './useMobileKeyboard';

/** Reports whether the on-screen keyboard is open. Renders nothing. */
export function MobileKeyboard({ onChange }: { onChange: (isOpen: boolean) => void }) {
  const isOpen = useMobileKeyboard(true);
  useEffect(() => {
    onChange(isOpen);
    return () => onChange(false);
  }, [isOpen, onChange]);
  return null;
}
