/*
 * Requests a one-time code on mount and watches the computer list until a server that was not
 * there before comes online. The first list that loads becomes the baseline in `knownServers`, and
 * later lists are compared with it through `findNewServer`. A successful `issue` renews
 * `issuedAt`, which restarts the polling effect with a fresh time window. Finding a server ends
 * the polling.
 */
import { useCallback, useEffect, useRef, useState } from 'react';
import { useNow } from '../../shell/kit/useNow';
import type { ComputerRecord } from '../shared/computerRecord';
import {
  ENROLL_CODE_MAX_MS,
  type EnrollCode,
  enrollServer,
  listComputers,
} from '../shared/computersApi';

const POLL_INTERVAL_MS = 3000;

/** Returns the first online server that is not in `known`. */
export function findNewServer(
  computers: ComputerRecord[],
  known: ReadonlySet<string>,
): ComputerRecord | undefined {
  return computers.find(
    ({ type, status, computerId }) =>
      type === 'byo_vps' && status === 'online' && !known.has(computerId),
  );
}

/** Requests a one-time code for a server, and polls for ten minutes until the server connects. */
export function useEnrolment() {
  const [code, setCode] = useState<EnrollCode | null>(null);
  const [hasFailed, setHasFailed] = useState(false);
  const now = useNow(1000);
  const [server, setServer] = useState<ComputerRecord | null>(null);
  const [issuedAt, setIssuedAt] = useState(Date.now);
  const knownServers = useRef<ReadonlySet<string> | null>(null);

  const issue = useCallback(async () => {
    setHasFailed(false);
    try {
      setCode(await enrollServer());
      setIssuedAt(Date.now());
    } catch {
      // The previous code stays in state, so it can still be shown until it expires.
      setHasFailed(true);
    }
  }, []);
  useEffect(() => void issue(), [issue]);

  const isFound = server !== null;
  useEffect(() => {
    if (isFound) return;
    let timer: ReturnType<typeof setTimeout> | undefined;
    let isCurrent = true;
    const poll = async () => {
      if (Date.now() - issuedAt > ENROLL_CODE_MAX_MS) return;
      const list = await listComputers().catch(() => null);
      // The cleanup may have run during the request. Without this check, the old loop would set a
      // timer that nothing clears.
      if (!isCurrent) return;
      if (list && knownServers.current) {
        const found = findNewServer(list.computers, knownServers.current);
        if (found) return setServer(found);
      } else if (list) {
        // The baseline includes offline servers, so a known server that comes back online does not
        // count as new.
        const ownServers = list.computers.filter(({ type }) => type === 'byo_vps');
        knownServers.current = new Set(ownServers.map(({ computerId }) => computerId));
      }
      timer = setTimeout(poll, POLL_INTERVAL_MS);
    };
    void poll();
    return () => {
      isCurrent = false;
      clearTimeout(timer);
    };
  }, [issuedAt, isFound]);

  const leftMs = code ? Math.min(code.expiresAt - now, ENROLL_CODE_MAX_MS) : 0;
  return {
    code: leftMs > 0 ? code : null,
    isExpired: code !== null && leftMs <= 0,
    leftMs,
    hasFailed,
    issue,
    server,
  };
}
