import { useLayoutEffect, useState } from 'react';
import { useListFocus } from '../shell/kit/useListFocus';

/** Where the keyboard is when what it was in has closed, once its buttons can be pressed again. */
export function useNextFocus(isBusy: boolean) {
  const root = useListFocus<HTMLDivElement>(isBusy, 'li, header, .page-title');
  const [next, focusNext] = useState<string | null>(null);
  useLayoutEffect(() => {
    if (isBusy || next === null) return;
    root.current?.querySelector<HTMLElement>(next)?.focus();
    focusNext(null);
  }, [isBusy, next, root]);
  return { root, focusNext };
}
