import { useEffect, useRef } from 'react';
import { currentMascotPack, setMascotPack } from '../looks/packStore';

/**
 * A style shows on all bots as soon as it is pressed. When its window closes, the former one comes
 * back, unless the returned function was called.
 */
export function useStyleTrial(): () => void {
  const isKept = useRef(false);
  useEffect(() => {
    const before = currentMascotPack();
    return () => {
      if (!isKept.current && currentMascotPack() !== before) setMascotPack(before);
    };
  }, []);
  return () => {
    isKept.current = true;
  };
}
