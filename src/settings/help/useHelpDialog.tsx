import { type ReactNode, useCallback, useState } from 'react';
import { createPortal } from 'react-dom';
import { helpEntries } from './helpEntries';

/** The one window of help that is open, and the way to open one. */
export function useHelpDialog(): { dialog: ReactNode; open: (id: string) => void } {
  const [openId, setOpenId] = useState<string | null>(null);
  const opens = helpEntries.find(({ id }) => id === openId)?.opens;
  const open = useCallback((id: string) => {
    const wanted = helpEntries.find((entry) => entry.id === id)?.opens;
    if (wanted && 'ask' in wanted) wanted.ask();
    else setOpenId(id);
  }, []);
  // The sidebar around it may be hidden, and nothing inside would show.
  const dialog =
    opens && 'Dialog' in opens
      ? createPortal(<opens.Dialog onClose={() => setOpenId(null)} />, document.body)
      : null;
  return { dialog, open };
}
