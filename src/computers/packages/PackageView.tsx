import { useState } from 'react';
import { useI18n } from '../../i18n/I18nProvider';
import { Skeleton } from '../../shell/kit/Skeleton';
import type { ComputerRecord } from '../shared/computerRecord';
import { PackagePicker } from './PackagePicker';
import { PackageProgress } from './PackageProgress';
import { usePackageStatus } from './usePackageStatus';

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
