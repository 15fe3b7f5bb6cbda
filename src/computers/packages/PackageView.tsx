import { useCallback, useEffect, useRef, useState } from 'react';
import { useI18n } from '../../i18n/I18nProvider';
import { Skeleton } from '../../shell/kit/Skeleton';
import type { ComputerRecord } from '../shared/computerRecord';
import { PackagePicker } from './PackagePicker';
import { PackageProgress } from './PackageProgress';
import type { PackageStatus } from './packageRecords';
import { readPackageStatus } from './packagesApi';

const POLL_INTERVAL_MS = 2000;

/**
 * The package status of a computer, polled while a package is being installed. Undefined before
 * the first response, null if it cannot be loaded.
 */
function usePackageStatus(computerId: string | undefined) {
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

interface PackageViewProps {
  /** The computer on which the package is installed. Null if the user has no suitable one. */
  computer: ComputerRecord | null;
  onOpenScreen: (computer: ComputerRecord) => void;
  onOpenFiles: (computer: ComputerRecord) => void;
  onSkip: () => void;
}

/**
 * The page for the package (ready-made setup) of a computer. The user first selects one, then
 * sees its progress and the first steps.
 */
export function PackageView({ computer, onOpenScreen, onOpenFiles, onSkip }: PackageViewProps) {
  const { t } = useI18n();
  const { status, show } = usePackageStatus(computer?.computerId);
  const [isChanging, setChanging] = useState(false);

  if (computer && status === undefined) return <Skeleton label={t('Загружаем…')} />;
  if (!computer || !status || status.status === 'none' || isChanging) {
    return (
      <PackagePicker
        computerId={computer?.computerId ?? null}
        onApplied={(next) => {
          show(next);
          setChanging(false);
        }}
        onSkip={onSkip}
        skipLabel={t('Оставить пустой компьютер')}
      />
    );
  }
  return (
    <PackageProgress
      status={status}
      computer={computer}
      onChanged={show}
      onOpenScreen={() => onOpenScreen(computer)}
      onOpenFiles={() => onOpenFiles(computer)}
      onChangePackage={() => setChanging(true)}
    />
  );
}
