import { useCallback, useEffect, useRef, useState } from 'react';
import type { PackageStatus } from './packageRecords';
import { readPackageStatus } from './packagesApi';

const POLL_INTERVAL_MS = 2000;

/**
 * The package status of a computer, polled while a package is being installed. Undefined before
 * the first response, null if it cannot be loaded.
 */
export function usePackageStatus(computerId: string | undefined) {
  const [status, setStatus] = useState<PackageStatus | null>();
  // A slow response must not replace a newer one.
  const requestCount = useRef(0);
  const shownRequest = useRef(0);

  const show = useCallback((next: PackageStatus, request = ++requestCount.current) => {
    if (request < shownRequest.current) return;
    shownRequest.current = request;
    setStatus(next);
  }, []);

  const load = useCallback(async () => {
    if (!computerId) return;
    const request = ++requestCount.current;
    try {
      show(await readPackageStatus(computerId), request);
    } catch {
      setStatus((known) => known ?? null);
    }
  }, [computerId, show]);

  useEffect(() => void load(), [load]);

  const isApplying = status?.status === 'applying';
  useEffect(() => {
    if (!isApplying) return;
    const timer = setInterval(() => document.hidden || void load(), POLL_INTERVAL_MS);
    return () => clearInterval(timer);
  }, [isApplying, load]);

  return { status, show };
}
