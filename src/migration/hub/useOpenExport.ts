import { useEffect, useRef, useState } from 'react';
import { openImport } from '../service/openImport';
import type { ImportInput, ImportSession } from '../service/types';

type Source = Pick<ImportInput, 'file' | 'text' | 'platform'>;

/** The export that a screen works with. It is let go when another takes its place, and with the
 * screen; a reading that still runs then is broken off. */
export function useOpenExport(scope: string) {
  const [session, setSession] = useState<ImportSession | null>(null);
  const [messagesRead, setMessagesRead] = useState(0);
  const reading = useRef<AbortController>(undefined);
  useEffect(() => () => session?.close(), [session]);
  useEffect(() => () => reading.current?.abort(), []);
  return {
    session,
    setSession,
    messagesRead,
    /** The caller keeps what it gets or closes it. */
    read(source: Source): Promise<ImportSession> {
      reading.current = new AbortController();
      setMessagesRead(0);
      const { signal } = reading.current;
      return openImport({ ...source, scope, signal, onProgress: setMessagesRead });
    },
  };
}
