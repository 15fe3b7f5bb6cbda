/*
 * Draws one package as a list item with its title, audience, promised result, a few routines and a
 * start button. It keeps no state: the parent decides which card is recommended, starting or
 * disabled, and gets the press through `onRun`. Texts are picked from the package by the current
 * language.
 */
import {
  BriefcaseBusiness,
  Check,
  ConciergeBell,
  type LucideIcon,
  Play,
  ReceiptText,
} from 'lucide-react';
import type { ComputerPackage, PackageId } from '../../engine/computers/builtinPackages';
import { useI18n } from '../../i18n/I18nProvider';
import { Button } from '../../shell/kit/Button';
import { Pill } from '../../shell/kit/Pill';
import { Spinner } from '../../shell/kit/Spinner';

/**
 * The limit applies after routines without a text are dropped, so a gap does not use up a place.
 * With six routines of which the second has no text, the card shows the first, third, fourth and
 * fifth.
 */
const MAX_ROUTINES = 4;

/**
 * Keyed by `PackageId`, so the compiler asks for an icon when a package is added.
 */
const icons: Record<PackageId, LucideIcon> = {
  'founder-chief-of-staff': BriefcaseBusiness,
  'concierge-watchdog': ConciergeBell,
  'backoffice-invoice-autopilot': ReceiptText,
};

interface PackageCardProps {
  item: ComputerPackage;
  isRecommended: boolean;
  /**
   * True just for the card whose installation runs, which shows the spinner. `isDisabled` is
   * separate because the other cards are blocked during that time too.
   */
  isStarting: boolean;
  isDisabled: boolean;
  /** Why the package cannot be started. */
  hint: string | undefined;
  /** Why the last attempt to install the package failed. */
  error: string | null;
  onRun: () => void;
}

export function PackageCard({ item, isRecommended, isStarting, ...rest }: PackageCardProps) {
  const { t, language } = useI18n();
  const { packageId } = item;
  const Icon = icons[packageId];
  // Also part of the button's accessible name, because the visible label is the same on each card.
  // That name stays the same while the package is starting.
  const title = item.title[language];
  // A routine may lack a text in this language.
  const routines = item.routines.map((routine) => routine[language]).filter(Boolean);
  return (
    <li
      className={isRecommended ? 'seq66-package is-recommended' : 'seq66-package'}
      data-seq66-package={packageId}
    >
      <header>
        <Icon aria-hidden="true" />
        <div>
          <h4>{title}</h4>
          <small>{item.forWhom[language]}</small>
        </div>
        {isRecommended && <Pill tone="brass">{t('Рекомендуем')}</Pill>}
      </header>
      <p>{item.tagline[language]}</p>
      <p className="seq66-wow">
        <strong>{t('Результат через 10 минут:')}</strong> {item.wow[language]}
      </p>
      <ul>
        {routines.slice(0, MAX_ROUTINES).map((routine) => (
          <li key={routine}>
            <Check aria-hidden="true" />
            {routine}
          </li>
        ))}
      </ul>
      <footer>
        <Button
          variant={isRecommended ? 'primary' : 'secondary'}
          data-seq66-apply={packageId}
          aria-label={t('Запустить набор «{value0}»', { value0: title })}
          title={rest.hint}
          disabled={rest.isDisabled}
          onClick={rest.onRun}
        >
          {isStarting ? <Spinner /> : <Play aria-hidden="true" />}
          {isStarting ? t('Запускается…') : t('Запустить')}
        </Button>
        {rest.error && <p role="alert">{rest.error}</p>}
      </footer>
    </li>
  );
}
