/*
 * Loads the list of packages and installs the one whose button is pressed. `apply` goes through
 * `useAction`, which provides the running package, blocks the cards meanwhile and holds the error
 * of a failed attempt. On success the new status goes to `onApplied`, and the parent decides what
 * to show next. The first package in the list is marked as recommended, so the order of the list
 * matters.
 */
import { useEffect, useRef, useState } from 'react';
import type { ComputerPackage, PackageId } from '../../engine/computers/builtinPackages';
import { useI18n } from '../../i18n/I18nProvider';
import { Button } from '../../shell/kit/Button';
import { Skeleton } from '../../shell/kit/Skeleton';
import { useAction } from '../../shell/kit/useAction';
import { useFocusAfterBusy } from '../../shell/kit/useFocusAfterBusy';
import { useInheritFocus } from '../../shell/kit/useInheritFocus';
import { newRequestId } from '../shared/computersApi';
import { PackageCard } from './PackageCard';
import type { PackageStatus } from './packageRecords';
import { applyPackage, listPackages } from './packagesApi';
import './packages.css';

interface PackagePickerProps {
  /** The computer on which the package is installed. Null if the user has no suitable one. */
  computerId: string | null;
  /**
   * Called inside the running action, so an exception thrown here would count as a failed
   * installation.
   */
  onApplied: (status: PackageStatus) => void;
  /**
   * Without this callback there is no skip button, and `skipLabel` has no effect.
   */
  onSkip?: () => void;
  skipLabel?: string;
}

/** Lists the packages (ready-made setups for a computer), each with a button that installs it. */
export function PackagePicker({ computerId, onApplied, onSkip, skipLabel }: PackagePickerProps) {
  const { t } = useI18n();
  const [packages, setPackages] = useState<readonly ComputerPackage[] | null>(null);
  // Remembers the package of the last attempt. `running` is null again once an attempt has failed,
  // so it cannot tell which card the error belongs to.
  const [chosen, setChosen] = useState<PackageId | null>(null);
  const { running, run, error } = useAction(() =>
    t('Не получилось запустить набор. Повторить безопасно — ничего не задвоится.'),
  );
  const frame = useFocusAfterBusy(running !== null);
  useInheritFocus(frame);
  // A retry with the same package reuses the request id, so that the engine does not install it
  // twice.
  const requestIds = useRef(new Map<PackageId, string>());

  // The list does not depend on the computer, so it is loaded once per mount, also when
  // `computerId` is null.
  useEffect(() => {
    void listPackages().then((list) => setPackages(list.packages));
  }, []);

  function apply(packageId: PackageId): void {
    // The buttons are disabled in these cases as well, but the check also narrows `computerId` to
    // a string for the request below.
    if (!computerId || running) return;
    // The first press on a package creates an id and stores it before the request starts. If that
    // attempt fails, the next press finds the same id, while a press on another package creates
    // its own.
    const requestId = requestIds.current.get(packageId) ?? newRequestId('pkg_');
    requestIds.current.set(packageId, requestId);
    setChosen(packageId);
    void run(packageId, async () =>
      onApplied(await applyPackage(computerId, packageId, requestId)),
    );
  }

  // Used twice: as the tooltip of the disabled buttons, and as a paragraph below the list, since a
  // tooltip alone is easy to miss.
  const noComputerText = computerId
    ? undefined
    : t('Сначала подключи облачный компьютер или свой сервер — набор ставится на него.');
  return (
    <section ref={frame} tabIndex={-1} className="seq66-picker" data-seq66-picker="">
      <h3>{t('Выбрать готовый набор')}</h3>
      <p>
        {t(
          'Одно нажатие — и компьютер настроен под задачу за 1–2 минуты. Первый результат через 10 минут.',
        )}
      </p>
      {packages ? (
        <ul className="seq66-packages">
          {packages.map((one, index) => (
            <PackageCard
              key={one.packageId}
              item={one}
              isRecommended={index === 0}
              isStarting={running === one.packageId}
              isDisabled={running !== null || !computerId}
              hint={noComputerText}
              error={chosen === one.packageId ? error : null}
              onRun={() => apply(one.packageId)}
            />
          ))}
        </ul>
      ) : (
        <Skeleton label={t('Загружаем…')} />
      )}
      {packages && noComputerText && <p data-seq66-no-computer="">{noComputerText}</p>}
      {onSkip && (
        <Button variant="ghost" data-seq66-skip="" onClick={onSkip}>
          {skipLabel}
        </Button>
      )}
    </section>
  );
}
