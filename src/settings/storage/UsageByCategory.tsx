/*
 * Turns the category sizes into one list of parts and draws it twice, as a segmented bar and as a
 * legend. Both read the same colour and share, so a segment and its legend entry match. The total
 * is the sum of the categories and not a separately reported figure.
 */
import { formatBytes, formatDateTime, formatPercent } from '../../engine/storageFormat';
import type { StorageUsage } from '../../engine/storageRecords';
import { useI18n } from '../../i18n/I18nProvider';
import { storageCategoryLabel } from './storageTexts';

/**
 * The colour classes run from 0 to 5; the seventh category has index 6 and starts again at 0.
 */
const COLOUR_COUNT = 6;

/** Shows the disk usage of the workspace by category. */
export function UsageByCategory({ usage }: { usage: StorageUsage }) {
  const { t } = useI18n();
  const { categories, measuredAt } = usage;
  const total = categories.reduce((sum, { bytes }) => sum + bytes, 0);
  // With 300 and 100 bytes the shares are 75 and 25. If all sizes are 0, the guard gives 0 instead
  // of the NaN of 0 / 0, which would be no valid width.
  const parts = categories.map(({ kind, bytes }, index) => ({
    kind,
    colour: `storage472-segment--${index % COLOUR_COUNT}`,
    label: storageCategoryLabel(kind),
    size: formatBytes(bytes),
    share: total > 0 ? (bytes * 100) / total : 0,
  }));
  const at = formatDateTime(measuredAt);
  return (
    <>
      <div className="storage472-total">
        <strong>{formatBytes(total)}</strong>
        <span>{t('Всего занято')}</span>
        <small>
          {at ? t('Измерено {value0}', { value0: at }) : t('Время измерения не сообщено')}
        </small>
      </div>
      <div className="storage472-usage" role="img" aria-label={t('Занято по категориям')}>
        {parts.map(({ kind, colour, label, size, share }) => (
          <span
            key={kind}
            className={colour}
            style={{ width: `${share}%` }}
            title={`${label}: ${size}`}
          />
        ))}
      </div>
      <ul className="storage472-legend">
        {parts.map(({ kind, colour, label, size, share }) => (
          <li key={kind}>
            <span className={colour} aria-hidden="true" />
            <strong>{label}</strong>
            <span>{size}</span>
            <small>{t('{value0} от общего объёма', { value0: formatPercent(share) })}</small>
          </li>
        ))}
      </ul>
    </>
  );
}
