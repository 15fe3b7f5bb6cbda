/*
 * Keeps the update status and news in a component that renders nothing, and hands them to its
 * parent through `onChange`. Background checks refresh only the status, while `refresh` loads the
 * news as well.
 */
import { useCallback, useEffect, useMemo, useRef, useState } from 'react';
import type { Announcement } from '../../engine/records/updates';
import type { UpdateInfo } from '../../shell/screens/useWorkspace';
import { loadAnnouncements } from './feed';
import { fetchUpdateStatus, UPDATE_STATUS_DEFAULT } from './updateStatus';

/**
 * 15 × 60,000 ms is 900,000 ms, or 15 minutes.
 */
const CHECK_INTERVAL_MS = 15 * 60_000;

const getErrorMessage = (error: unknown) =>
  error instanceof Error ? error.message : String(error);

/** Checks for updates regularly while the workspace is open. News load only on request. */
function useUpdateStatus(enabled: boolean): UpdateInfo {
  const [{ status, statusError }, setStatus] = useState<Pick<UpdateInfo, 'status' | 'statusError'>>(
    { status: UPDATE_STATUS_DEFAULT, statusError: null },
  );
  const [cards, setCards] = useState<Announcement[]>([]);
  const [feedErrors, setFeedErrors] = useState<string[]>([]);
  const [checking, setChecking] = useState(false);
  const isMounted = useRef(true);
  useEffect(() => {
    // Set again on each mount, because React's strict mode runs the cleanup and then the effect
    // again on the same ref.
    isMounted.current = true;
    return () => {
      isMounted.current = false;
    };
  }, []);

  const check = useCallback(async () => {
    try {
      const next = await fetchUpdateStatus();
      if (isMounted.current) setStatus({ status: next, statusError: null });
    } catch (error) {
      // Shows the error but keeps the last known status.
      if (isMounted.current)
        setStatus((previous) => ({ ...previous, statusError: getErrorMessage(error) }));
    }
  }, []);

  const refresh = useCallback(async () => {
    setChecking(true);
    // `check` turns its own errors into `statusError`, so a failed status request does not keep
    // the news from being shown.
    const [news] = await Promise.all([loadAnnouncements(), check()]);
    if (!isMounted.current) return;
    setCards(news.cards);
    setFeedErrors(news.errors);
    setChecking(false);
  }, [check]);

  useEffect(() => {
    // Stops only the background checks. `refresh` works regardless.
    if (!enabled) return;
    void check();
    // Skips checks in a hidden tab and makes one as soon as the tab is visible again.
    const checkIfVisible = () => {
      if (document.visibilityState === 'visible') void check();
    };
    const timer = setInterval(checkIfVisible, CHECK_INTERVAL_MS);
    document.addEventListener('visibilitychange', checkIfVisible);
    return () => {
      clearInterval(timer);
      document.removeEventListener('visibilitychange', checkIfVisible);
    };
  }, [enabled, check]);

  // Keeps the same object until a value changes. A new object on each render would call `onChange`
  // each time, and could loop if the parent renders again in response.
  return useMemo(
    () => ({ status, statusError, cards, feedErrors, checking, refresh }),
    [status, statusError, cards, feedErrors, checking, refresh],
  );
}

interface UpdateSourceProps {
  enabled: boolean;
  onChange: (updates: UpdateInfo) => void;
}

/** Loads updates and news, and passes them to the workspace. */
export function UpdateSource({ enabled, onChange }: UpdateSourceProps) {
  const updates = useUpdateStatus(enabled);
  useEffect(() => {
    onChange(updates);
  }, [updates, onChange]);
  return null;
}
