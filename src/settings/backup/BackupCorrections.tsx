/*
 * Explains that impossible values will be corrected and lists the corrections by kind. A
 * correction whose table has a translated label gets its own row, in the order received. The
 * counts of the remaining tables are added up into one last row, which is left out when the sum is
 * 0.
 */
import type { BackupCorrection } from '../../engine/endpoints/backup';
import { useI18n } from '../../i18n/I18nProvider';
import { uiLocale } from '../../i18n/translate';

/** Lists what the restore corrects. Kinds without a name of their own are counted together. */
export function BackupCorrections({ corrections }: { corrections: BackupCorrection[] }) {
  const { t } = useI18n();
  const labels = new Map([
    ['bots', t('Боты')],
    ['threads', t('Чаты')],
    ['messages', t('Сообщения')],
    ['files', t('Файлы')],
    ['routines', t('Автоматизации')],
  ]);
  const named = corrections.filter(({ table }) => labels.has(table));
  // Counts of 2 for usage and 1 for notes, neither of them labelled, give a single row with 3.
  const others = corrections
    .filter(({ table }) => !labels.has(table))
    .reduce((sum, { count }) => sum + count, 0);
  const describe = ({ count, names }: BackupCorrection) => {
    // The names may cover only part of the count. A count of 3 with the one name Tea gives "Tea,
    // +2", a count of 1 with Tea gives "Tea", and 1500 without names gives the number alone,
    // without a plus.
    const more = count - names.length;
    const number = more.toLocaleString(uiLocale());
    return [...names, ...(more > 0 ? [names.length > 0 ? `+${number}` : number] : [])].join(', ');
  };
  return (
    <>
      <p>
        {t(
          'В копии есть невозможные значения, например дата в далёком будущем. Они будут исправлены, а автоматизации с ними вернутся на паузе:',
        )}
      </p>
      <ul>
        {named.map((correction) => (
          <li key={correction.table}>
            {labels.get(correction.table)}: {describe(correction)}
          </li>
        ))}
        {others > 0 && (
          <li>
            {t('Другое')}: {others.toLocaleString(uiLocale())}
          </li>
        )}
      </ul>
    </>
  );
}
