import { type RefObject, useEffect, useRef, useState } from 'react';
import type { Selection } from '../../engineState/types';

/** The tabs as they stand, and behind them what has come since. */
export const keepPlaces = (shown: Selection[], current: Selection[]): Selection[] => [
  ...shown,
  ...current.filter(({ threadId }) => !shown.some((one) => one.threadId === threadId)),
];

/**
 * The thread that is opened goes to the end of its list. Under the pointer or the focus no tab moves:
 * the next press would meet another one.
 */
export function useRestingTabs(threads: Selection[], strip: RefObject<HTMLElement | null>) {
  const [resting, setResting] = useState<Selection[] | null>(null);
  const isPointerIn = useRef(false);
  const isResting = resting !== null;

  useEffect(() => {
    if (!isResting) return;
    const look = ({ type, target }: Event) => {
      const isIn = Boolean(strip.current?.contains(target as Node));
      if (type === 'pointerover') isPointerIn.current = isIn;
      const hasFocus = strip.current?.contains(document.activeElement);
      if (!isIn && !isPointerIn.current && !hasFocus) setResting(null);
    };
    document.addEventListener('pointerover', look);
    document.addEventListener('focusin', look);
    return () => {
      document.removeEventListener('pointerover', look);
      document.removeEventListener('focusin', look);
    };
  }, [isResting, strip]);

  const shown = resting ? keepPlaces(resting, threads) : threads;
  const rest = () => setResting((before) => before ?? threads);
  return {
    shown,
    handlers: {
      onPointerEnter: () => {
        isPointerIn.current = true;
        rest();
      },
      onFocus: rest,
    },
  };
}
