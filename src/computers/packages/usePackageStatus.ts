import { useCallback, useEffect, useRef, useState } from 'react';
import { readPackageStatus } from './packagesApi';
import type { PackageStatus } from './records';

const LOOK_EVERY = 2000;

/** The setup on a computer, followed while it is put in place: undefined before the first answer,
 * null when there is none. */
export function usePackageStatus(computerId: string | undefined) {
  const [status, setStatus] = useState<PackageStatus | null>();
  // A slow answer must not replace what is newer.
  const asked = useRef(0);
  const shown = useRef(0);

  const show = useCallback((next: PackageStatus, turn = ++asked.current) => {
    if (turn < shown.current) return;
    shown.current = turn;
    setStatus(next);
  }, []);

  const read = useCallback(async () => {
    if (!computerId) return;
    const turn = ++asked.current;
    try {
      show(await readPackageStatus(computerId), turn);
    } catch {
      setStatus((known) => known ?? null);
    }
  }, [computerId, show]);

  useEffect(() => void read(), [read]);

  const isApplying = status?.status === 'applying';
  useEffect(() => {
    if (!isApplying) return;
    const timer = setInterval(() => document.hidden || void read(), LOOK_EVERY);
    return () => clearInterval(timer);
  }, [isApplying, read]);

  return { status, show };
}
