import { useCallback, useEffect, useRef, useState } from 'react';
import { useNow } from '../../shell/kit/useNow';
import { ENROLL_CODE_MAX_MS, type EnrollCode, enrollServer, listComputers } from '../core/api';
import type { ComputerRecord } from '../core/records';

const LOOKS_EVERY = 3000;

/** The first server that has come online since the watch began. */
export function findNewServer(
  computers: ComputerRecord[],
  known: ReadonlySet<string>,
): ComputerRecord | undefined {
  return computers.find(
    ({ type, status, computerId }) =>
      type === 'byo_vps' && status === 'online' && !known.has(computerId),
  );
}

/** Gets a one-time code for a server, and watches for ten minutes whether it joins. */
export function useEnrolment() {
  const [code, setCode] = useState<EnrollCode | null>(null);
  const [hasFailed, setHasFailed] = useState(false);
  const now = useNow(1000);
  const [server, setServer] = useState<ComputerRecord | null>(null);
  const [issuedAt, setIssuedAt] = useState(Date.now);
  const known = useRef<ReadonlySet<string> | null>(null);

  const issue = useCallback(async () => {
    setHasFailed(false);
    try {
      setCode(await enrollServer());
      setIssuedAt(Date.now());
    } catch {
      setHasFailed(true);
    }
  }, []);
  useEffect(() => void issue(), [issue]);

  const isFound = server !== null;
  useEffect(() => {
    if (isFound) return;
    let timer: ReturnType<typeof setTimeout> | undefined;
    let isCurrent = true;
    const look = async () => {
      if (Date.now() - issuedAt > ENROLL_CODE_MAX_MS) return;
      const list = await listComputers().catch(() => null);
      if (!isCurrent) return;
      if (list && known.current) {
        const found = findNewServer(list.computers, known.current);
        if (found) return setServer(found);
      } else if (list) {
        const own = list.computers.filter(({ type }) => type === 'byo_vps');
        known.current = new Set(own.map(({ computerId }) => computerId));
      }
      timer = setTimeout(look, LOOKS_EVERY);
    };
    void look();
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
