import { useLayoutEffect, useState } from 'react';
import { useListFocus } from '../shell/kit/useListFocus';

/**
 * Keeps the keyboard focus in the list. Disabled buttons take no focus, so `focusNext` focuses
 * its element only when no action is running.
 */
export function useNextFocus(isBusy: boolean) {
  const root = useListFocus<HTMLDivElement>(isBusy, 'li, header, .page-title');
  const [nextSelector, focusNext] = useState<string | null>(null);
  useLayoutEffect(() => {
    if (isBusy || nextSelector === null) return;
    root.current?.querySelector<HTMLElement>(nextSelector)?.focus();
    focusNext(null);
  }, [isBusy, nextSelector, root]);
  return { root, focusNext };
}
