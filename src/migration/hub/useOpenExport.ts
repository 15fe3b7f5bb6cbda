import { useEffect, useRef, useState } from 'react';
import { openImport } from '../service/openImport';
import type { ImportInput, ImportSession } from '../service/types';

type Source = Pick<ImportInput, 'file' | 'text' | 'platform'>;

/**
 * Holds the export that a screen has opened. The export is closed when another one replaces it or
 * the screen unmounts. If it is still being read then, reading stops.
 */
export function useOpenExport(scope: string) {
  const [session, setSession] = useState<ImportSession | null>(null);
  const [messagesRead, setMessagesRead] = useState(0);
  const readController = useRef<AbortController>(undefined);
  useEffect(() => () => session?.close(), [session]);
  useEffect(() => () => readController.current?.abort(), []);
  return {
    session,
    setSession,
    messagesRead,
    /** The caller must pass the session to `setSession` or close it. */
    read(source: Source): Promise<ImportSession> {
      readController.current = new AbortController();
      setMessagesRead(0);
      const { signal } = readController.current;
      return openImport({ ...source, scope, signal, onProgress: setMessagesRead });
    },
  };
}
