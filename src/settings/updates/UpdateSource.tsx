import { useCallback, useEffect, useMemo, useRef, useState } from 'react';
import type { Announcement } from '../../engine/records/updates';
import type { UpdateInfo } from '../../shell/screens/useWorkspace';
import { loadAnnouncements } from './feed';
import { fetchUpdateStatus, UPDATE_STATUS_DEFAULT } from './status';

const CHECKED_EVERY_MS = 15 * 60_000;

const messageOf = (error: unknown) => (error instanceof Error ? error.message : String(error));

/** Looks for newer releases while the workspace is open; for news only when somebody asks. */
function useUpdateStatus(enabled: boolean): UpdateInfo {
  const [{ status, statusError }, setStatus] = useState<Pick<UpdateInfo, 'status' | 'statusError'>>(
    { status: UPDATE_STATUS_DEFAULT, statusError: null },
  );
  const [cards, setCards] = useState<Announcement[]>([]);
  const [feedErrors, setFeedErrors] = useState<string[]>([]);
  const [checking, setChecking] = useState(false);
  const isHere = useRef(true);
  useEffect(() => {
    isHere.current = true;
    return () => {
      isHere.current = false;
    };
  }, []);

  const check = useCallback(async () => {
    try {
      const next = await fetchUpdateStatus();
      if (isHere.current) setStatus({ status: next, statusError: null });
    } catch (error) {
      // The last status still holds.
      if (isHere.current) setStatus((known) => ({ ...known, statusError: messageOf(error) }));
    }
  }, []);

  const refresh = useCallback(async () => {
    setChecking(true);
    const [news] = await Promise.all([loadAnnouncements(), check()]);
    if (!isHere.current) return;
    setCards(news.cards);
    setFeedErrors(news.errors);
    setChecking(false);
  }, [check]);

  useEffect(() => {
    if (!enabled) return;
    void check();
    const checkIfSeen = () => {
      if (document.visibilityState === 'visible') void check();
    };
    const timer = setInterval(checkIfSeen, CHECKED_EVERY_MS);
    document.addEventListener('visibilitychange', checkIfSeen);
    return () => {
      clearInterval(timer);
      document.removeEventListener('visibilitychange', checkIfSeen);
    };
  }, [enabled, check]);

  return useMemo(
    () => ({ status, statusError, cards, feedErrors, checking, refresh }),
    [status, statusError, cards, feedErrors, checking, refresh],
  );
}

interface UpdateSourceProps {
  enabled: boolean;
  onChange: (updates: UpdateInfo) => void;
}

/** Tells the workspace of newer releases and of news. */
export function UpdateSource({ enabled, onChange }: UpdateSourceProps) {
  const updates = useUpdateStatus(enabled);
  useEffect(() => {
    onChange(updates);
  }, [updates, onChange]);
  return null;
}
