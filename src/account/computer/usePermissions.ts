/*
 * Keeps the last known permissions in React state and refreshes them on mount, when the window
 * regains focus or visibility, on a page event, and by timer while polling is requested. Answers
 * are parsed and merged over the earlier values, so a partial one changes only what it contains.
 */
import { useCallback, useEffect, useState } from 'react';
import { onPageEvent } from '../../engine/pageEvents';
import { desktopPermissionsReader, type Permissions, parsePermissions } from './permissions';

const SETUP_PERMISSIONS_POLL_MS = 1500;

/**
 * The macOS permissions of the desktop app. They are checked repeatedly, because the user changes
 * them in another window.
 */
export function usePermissions(isPolling: boolean) {
  // React calls the function once, on mount, and keeps the reader it returns, so the effects below
  // do not restart because of it.
  const [read] = useState(desktopPermissionsReader);
  const [permissions, setPermissions] = useState<Permissions>({
    accessibility: false,
    screenRecording: false,
  });
  const merge = useCallback(
    (answer: unknown) => setPermissions((before) => ({ ...before, ...parsePermissions(answer) })),
    [],
  );
  // Calling read inside then also turns an error it throws synchronously into a rejection that the
  // catch handles.
  const refresh = useCallback(async () => {
    // If a check fails, the last known values stay.
    if (read)
      merge(
        await Promise.resolve()
          .then(read)
          .catch(() => null),
      );
  }, [read, merge]);

  useEffect(() => {
    const leaving = new AbortController();
    const { signal } = leaving;
    void refresh();
    window.addEventListener('focus', refresh, { signal });
    document.addEventListener('visibilitychange', () => !document.hidden && refresh(), { signal });
    // Without a reader, the detail of the event is itself the source of the permissions.
    const stop = onPageEvent('tolva:permissions-changed', (detail) =>
      read ? refresh() : merge(detail),
    );
    return () => {
      leaving.abort();
      stop();
    };
  }, [read, refresh, merge]);

  const isWatching = isPolling && read !== null;
  useEffect(() => {
    if (!isWatching) return;
    const timer = setInterval(refresh, SETUP_PERMISSIONS_POLL_MS);
    return () => clearInterval(timer);
  }, [isWatching, refresh]);

  return {
    permissions,
    canRead: read !== null,
    refresh,
    // Changes only the local state; a later read overwrites whatever it reports.
    allowAll: () => setPermissions({ accessibility: true, screenRecording: true }),
  };
}

export type PermissionsState = ReturnType<typeof usePermissions>;
