import { useLayoutEffect, useRef } from 'react';
import { useSteadyFocus } from '../shell/kit/useSteadyFocus';

/** Where the keyboard is when what it was in has closed, once its buttons can be pressed again. */
export function useNextFocus(isBusy: boolean) {
  const root = useSteadyFocus<HTMLDivElement>(isBusy, 'li, header, .page-title');
  const next = useRef<string | null>(null);
  useLayoutEffect(() => {
    if (isBusy || next.current === null) return;
    root.current?.querySelector<HTMLElement>(next.current)?.focus();
    next.current = null;
  });
  const focusNext = (selector: string) => {
    next.current = selector;
  };
  return { root, focusNext };
}
