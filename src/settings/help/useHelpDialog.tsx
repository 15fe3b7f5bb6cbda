import { type ReactNode, useCallback, useState } from 'react';
import { createPortal } from 'react-dom';
import { helpEntries } from './helpEntries';

/** Holds the open help dialog and a function that opens one. */
export function useHelpDialog(): { dialog: ReactNode; open: (id: string) => void } {
  const [openId, setOpenId] = useState<string | null>(null);
  const opens = helpEntries.find(({ id }) => id === openId)?.opens;
  const open = useCallback((id: string) => {
    const target = helpEntries.find((entry) => entry.id === id)?.opens;
    if (target && 'ask' in target) target.ask();
    else setOpenId(id);
  }, []);
  // A portal, because the sidebar that contains the help button may be hidden.
  const dialog =
    opens && 'Dialog' in opens
      ? createPortal(<opens.Dialog onClose={() => setOpenId(null)} />, document.body)
      : null;
  return { dialog, open };
}
