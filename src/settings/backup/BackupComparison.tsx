import type { BackupContents, BackupPreview } from '../../engine/endpoints/backup';
import { formatDateTime } from '../../engine/storageFormat';
import { useI18n } from '../../i18n/I18nProvider';
import { uiLocale } from '../../i18n/translate';
import './BackupComparison.css';

const NAMED = 6;

/** The first names, and how many more there are. */
function nameBots({ bots, botNames }: BackupContents): string {
  const named = botNames.slice(0, NAMED);
  const more = bots - named.length;
  return [...named, ...(more > 0 ? [`+${more}`] : [])].join(', ');
}

/** What a backup brings back, beside what it takes the place of. */
export function BackupComparison({ preview }: { preview: BackupPreview }) {
  const { t } = useI18n();
  const savedAt = formatDateTime(preview.savedAt);
  const rows: [string, (contents: BackupContents) => string][] = [
    [t('Боты'), nameBots],
    [t('Чаты'), ({ threads }) => threads.toLocaleString(uiLocale())],
    [t('Сообщения'), ({ messages }) => messages.toLocaleString(uiLocale())],
    [t('Последнее сообщение'), ({ newestAt }) => formatDateTime(newestAt) ?? '—'],
    [t('Файлы'), ({ files }) => files.toLocaleString(uiLocale())],
  ];
  return (
    <>
      {savedAt && <p>{t('Копия сохранена {value0}.', { value0: savedAt })}</p>}
      <table className="backup-comparison">
        <thead>
          <tr>
            <td />
            <th scope="col">{t('В копии')}</th>
            <th scope="col">{t('Сейчас здесь')}</th>
          </tr>
        </thead>
        <tbody>
          {rows.map(([name, read]) => (
            <tr key={name}>
              <th scope="row">{name}</th>
              <td>{read(preview)}</td>
              <td>{read(preview.here)}</td>
            </tr>
          ))}
        </tbody>
      </table>
      <p>
        {t('Того, чего нет в копии, здесь больше не будет. Если оно нужно, сначала экспортируйте.')}
      </p>
    </>
  );
}
